/*
 * Shows the panels that belong to the project behind the open set, and draws nothing while no
 * project matches. The project comes from a computed signal and is handed down as a prop, whereas
 * the checklist reads the shared signals of machines and rules itself, so it is drawn again when
 * either of them changes. Mounting the checklist starts a reading of the machines, and until it is
 * unmounted, focus on the window and changes of the sets ask for a fresher one.
 */
import type { ComponentChildren } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import type { RealProject } from '../../../../rules/editor/real-projects.ts';
import { openSwitchbotKeys } from '../../devices/lamps/index.ts';
import { actions } from '../../rules/rule-list/index.ts';
import { setsState } from '../../sets/my-sets/index.ts';
import { Badge, Button, Icon, Panel } from '../../ui/index.ts';
import { type Check, checklist } from './checklist.ts';
import { keepMachinesFresh, machines, readMachines } from './machines.ts';
import { ProjectWindow } from './project-window.tsx';
import { openProject } from './projects.ts';
import { RoomPicture } from './room-picture.tsx';

/** Beside a set that was made for a project: what it is, whether all is ready, and what to take care of. */
export function ProjectPanels() {
  const project = openProject.value;
  return (
    project && (
      <>
        <ProjectCard project={project} />
        <Checklist />
        {project.safety.length > 0 && (
          <Panel title="安全のお願い">
            <ul class="room-safety">
              {project.safety.map((text) => (
                <li key={text}>{text}</li>
              ))}
            </ul>
          </Panel>
        )}
      </>
    )
  );
}

function ProjectCard({ project }: { project: RealProject }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <article class="panel room">
      <RoomPicture />
      <div>
        <h3 data-no-i18n>{project.name}</h3>
        <Badge kind="quiet">リアル・部屋の機械</Badge>
      </div>
      <p class="panel-note">{project.desc}</p>
      <Button kind="quiet" onPress={() => setOpen(true)}>
        説明を見る
      </Button>
      {isOpen && <ProjectWindow project={project} onClose={() => setOpen(false)} />}
    </article>
  );
}

function Checklist() {
  useEffect(() => {
    void readMachines();
    // The streamer may come back from SwitchBot's app. Each look at the sets is another occasion to see what is new there.
    addEventListener('focus', keepMachinesFresh);
    // A signal calls a new subscriber at once, so keepMachinesFresh already runs during the mount,
    // just after readMachines has begun.
    const stop = setsState.subscribe(keepMachinesFresh);
    // The listener goes only if the very function that was added is named again. Without stop(),
    // every new mount would leave one more subscription behind.
    return () => {
      removeEventListener('focus', keepMachinesFresh);
      stop();
    };
  }, []);
  const checks = checklist(machines.value, actions.value);
  // Taken by its place: the button for connecting goes to whatever checklist() puts first, so the
  // order there matters here.
  const [connected] = checks;
  return (
    <Panel title={`用意のチェック ${checks.filter(({ is }) => is === 'done').length} / ${checks.length}`}>
      <ul class="checks">
        {checks.map((check) => (
          <CheckRow key={check.text} {...check}>
            {check === connected && check.is === 'missing' && (
              <Button dense onPress={openSwitchbotKeys}>
                SwitchBot をつなぐ
              </Button>
            )}
          </CheckRow>
        ))}
        <li class="check-tip">
          <span class="check-mark">
            <Icon name="bulb" />
          </span>
          <div>
            下の行の「実行」で動くか確かめる
            <small>風の向き・強さ・止まるかを配信の前に</small>
          </div>
        </li>
      </ul>
    </Panel>
  );
}

/**
 * A tick stands for done and a ring for unknown. With any other state the mark stays empty, and
 * the class of the row tells it.
 */
function CheckRow({ text, is, reason, children }: Check & { children: ComponentChildren }) {
  return (
    <li class={`check-${is}`}>
      <span class="check-mark">
        {is === 'done' ? <Icon name="check" /> : is === 'unknown' && <span class="ring" />}
      </span>
      <div>
        {text}
        {reason && <small>{reason}</small>}
        {children}
      </div>
    </li>
  );
}

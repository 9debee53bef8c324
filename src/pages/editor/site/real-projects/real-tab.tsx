/*
 * Lays out the tab for sets that move real machines: the sets themselves, the projects to make
 * them from, and the registered machines. While the sets are being reopened, a sign of reading
 * stands in for all three sections. The tiles share one window, whose project and purpose are kept
 * as state in the project section. The machine list and that window read the same machines signal,
 * so a new reading reaches both.
 */
import { useEffect, useState } from 'preact/hooks';
import type { RealProject } from '../../../../rules/editor/real-projects.ts';
import { openSwitchbotKeys } from '../../devices/lamps/index.ts';
import { COUNTER_GAME, findWebGame, GameOffer, webCard } from '../../sets/games/index.ts';
import { isReopening, loadSets, realSets, SetCards, setsState } from '../../sets/my-sets/index.ts';
import { Button, Empty, Failed, Icon, Reading } from '../../ui/index.ts';
import { machines, readMachines } from './machines.ts';
import { ProjectWindow } from './project-window.tsx';
import { ownSetsOf, realProjects } from './projects.ts';
import { RoomPicture } from './room-picture.tsx';

/** What was made for the streamer's room, what could be, and the machines that are there. */
export function RealTab() {
  if (isReopening.value) return <Reading />;
  return (
    <div class="real-tab">
      <section>
        <header class="sets-header">
          <h1>リアルのセット</h1>
          <p>下の企画の「＋ 新しく作る」でできたセットが並びます</p>
        </header>
        <Sets />
      </section>
      <section>
        <header class="games-head">
          <h2>リアル企画を選ぶ</h2>
          <p>部屋の機械をギフトで動かす企画。「＋ 新しく作る」でセットができます</p>
        </header>
        <Projects />
      </section>
      <section>
        <header class="games-head">
          <h2>登録した機械</h2>
          <p>SwitchBot をつなぐと、ここに機械が並びます</p>
        </header>
        <RoomMachines />
      </section>
    </div>
  );
}

function Sets() {
  // The state counts only while there is no list. As soon as realSets has a value it is shown,
  // even if the state says that loading failed.
  const state = setsState.value;
  if (!realSets.value) {
    return state.is === 'failed' ? <Failed text={state.message} onRetry={loadSets} /> : <Reading />;
  }
  if (realSets.value.length === 0) {
    return <Empty icon="home" text="まだありません。下の企画の「＋ 新しく作る」でできます。" />;
  }
  // A set without a category gets an empty label here, and not a 企画： with nothing behind it.
  return (
    <SetCards
      all={realSets.value}
      gameOf={({ categoryName }) => (categoryName ? `企画：${categoryName}` : '')}
      picture={<RoomPicture />}
    />
  );
}

function Projects() {
  // Null keeps the window closed. Project and purpose are set together, so the window never gets
  // the purpose of another tile.
  const [opened, open] = useState<{ project: RealProject; isForNew: boolean } | null>(null);
  const counter = findWebGame(COUNTER_GAME);
  return (
    <div class="games-grid">
      {realProjects.map((project) => (
        <ProjectTile key={project.id} project={project} onOpen={(isForNew) => open({ project, isForNew })} />
      ))}
      {/* Its number can stand in the room as well. */}
      {counter && <GameOffer card={webCard(counter)} />}
      {opened && <ProjectWindow {...opened} onClose={() => open(null)} />}
    </div>
  );
}

interface ProjectTileProps {
  project: RealProject;
  /**
   * True for making a set, false for reading. It reaches the window as isForNew, which puts the
   * first focus on the button that creates.
   */
  onOpen(isForNew: boolean): unknown;
}

/**
 * A click anywhere on the tile opens the project for reading. The buttons lie inside the tile, so
 * their clicks must be stopped on the way up: otherwise the onOpen(true) of 新しく作る would be
 * followed by the tile's onOpen(false), and the window would open for reading after all.
 */
function ProjectTile({ project, onOpen }: ProjectTileProps) {
  const { name, desc } = project;
  const ownSets = ownSetsOf(project);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys have the button.
    <article class="game-tile" onClick={() => onOpen(false)}>
      <div class="game-picture">
        <RoomPicture />
        <p class="game-labels">
          <span class="game-label">
            <Icon name="home" />
            リアル・部屋の機械
          </span>
        </p>
      </div>
      <h3 data-no-i18n>{name}</h3>
      <p>{desc}</p>
      {ownSets > 0 && <p>{`✓ 自分のセット ${ownSets} 個`}</p>}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: presses beside the buttons do nothing. */}
      <div class="game-buttons" onClick={(event) => event.stopPropagation()}>
        <Button dense kind="quiet" onPress={() => onOpen(false)}>
          説明
        </Button>
        <Button dense icon="plus" onPress={() => onOpen(true)}>
          新しく作る
        </Button>
      </div>
    </article>
  );
}

function RoomMachines() {
  useEffect(() => void readMachines(), []);
  // Before the first reading there is no value, so `all` is undefined and the sign of reading
  // stays. Later a problem and machines can be shown together, and an empty list without a problem
  // brings the hint to register some.
  const { all, problem } = machines.value ?? {};
  if (!all) return <Reading />;
  return (
    <div class="real-machines">
      {(problem || all.length === 0) && (
        <p>{problem || 'SwitchBot に機械がありません。SwitchBot のアプリで登録してください。'}</p>
      )}
      {all.length > 0 && (
        <ul>
          {all.map(({ deviceId, deviceName, deviceType }) => (
            <li key={deviceId}>
              <strong data-no-i18n={deviceName !== '' || undefined}>{deviceName || '(名前なし)'}</strong>
              <span data-no-i18n>{deviceType}</span>
            </li>
          ))}
        </ul>
      )}
      <Button onPress={openSwitchbotKeys}>SwitchBot をつなぐ</Button>
    </div>
  );
}

/*
 * Presents a project in a window and lets the streamer make a set from it. The body and the side
 * text are drawn from the project alone, apart from the count of own sets, while the foot joins
 * the project with a plug out of the shared machines signal and gives both to makeProjectSet. As
 * long as the shared creation signal isn't null, the window counts as busy and the plug and both
 * buttons are held. Gifts and machines are asked for when the parts that show them are mounted.
 */
import { useEffect, useState } from 'preact/hooks';
import type { RealProject, RealTrigger } from '../../../../rules/editor/real-projects.ts';
import { loadGifts, TriggerPicture } from '../../rules/gifts/index.ts';
import { creation } from '../../sets/games/index.ts';
import { Badge, Button, Select, Window } from '../../ui/index.ts';
import { isPlug, machines, readMachines } from './machines.ts';
import { makeProjectSet } from './make-project-set.ts';
import { ownSetsOf } from './projects.ts';
import { RoomPicture } from './room-picture.tsx';

interface ProjectWindowProps {
  project: RealProject;
  /** The streamer wants a set of it, and not to read. */
  isForNew?: boolean;
  onClose(): unknown;
}

/** All about a project, and the set that it comes with. */
export function ProjectWindow({ project, isForNew = false, onClose }: ProjectWindowProps) {
  const { name, catchText } = project;
  const isBusy = creation.value !== null;
  return (
    <Window
      wide
      title={<span data-no-i18n>{name}</span>}
      busy={isBusy}
      onClose={onClose}
      beside={<Description project={project} />}
      foot={<Create project={project} isForNew={isForNew} onClose={onClose} />}
    >
      <div class="game-picture">
        <RoomPicture />
      </div>
      {catchText && <p class="game-catch">{catchText}</p>}
      <Tags project={project} />
      <Facts project={project} />
    </Window>
  );
}

function Tags({ project }: Pick<ProjectWindowProps, 'project'>) {
  const ownSets = ownSetsOf(project);
  return (
    <p class="game-tags">
      <Badge>リアル・部屋の機械</Badge>
      {project.level && <Badge>{`難しさ：${project.level}`}</Badge>}
      {ownSets > 0 && <Badge>{`✓ 自分のセット ${ownSets} 個（上の一覧から開けます）`}</Badge>}
    </p>
  );
}

function Facts({ project: { prepTime, needs, safety, rental } }: Pick<ProjectWindowProps, 'project'>) {
  // Single values are put into a list, so that all facts have one form. An empty list makes the
  // filter below drop the title too: with no prepTime and three needs, 用意の時間 is left out and 必要なもの
  // gets three lines.
  const facts: [string, readonly string[]][] = [
    ['動く場所', ['部屋の機械']],
    ['用意の時間', prepTime ? [prepTime] : []],
    ['必要なもの', needs],
    ['安全の決まり', safety],
    ['機械を借りる', rental ? [rental] : []],
  ];
  return (
    <dl class="game-facts">
      {facts
        .filter(([, texts]) => texts.length > 0)
        .map(([title, texts]) => (
          <>
            <dt>{title}</dt>
            {texts.map((text) => (
              <dd key={text}>{text}</dd>
            ))}
          </>
        ))}
    </dl>
  );
}

function Description({ project: { about, devices, rows, setup } }: Pick<ProjectWindowProps, 'project'>) {
  // An effect may return nothing but a cleanup function, so `void` drops the promise.
  useEffect(() => void loadGifts(), []);
  return (
    <div class="project-text">
      <p>{about}</p>
      <h3>使う機械</h3>
      {devices.map(({ name, via, buy, how }) => (
        <div key={name} class="project-machine">
          <p>
            <strong data-no-i18n>{name}</strong>
            <span>{via}</span>
          </p>
          <p>{`買うもの：${buy}`}</p>
          <p>{`動き方：${how}`}</p>
        </div>
      ))}
      <h3>ギフトで起きること（初めの設定・あとで変えられる）</h3>
      <ul class="project-rows">
        {rows.map(({ trigger, sec }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they stay as they are.
          <li key={index}>
            <Trigger {...trigger} />
            <span>{`ブロワー ${sec} 秒`}</span>
          </li>
        ))}
      </ul>
      <h3>用意の手順</h3>
      <ol>
        {setup.map(({ t, d }) => (
          <li key={t}>
            <strong>{t}</strong>
            <p>{d}</p>
          </li>
        ))}
      </ol>
    </div>
  );
}

/**
 * Whatever is neither a like nor a follow is shown as a gift, also when the type is missing. Of
 * several giftIds, the first one gives the picture.
 */
function Trigger({ type, every = 1, giftIds, giftName }: RealTrigger) {
  const kind = type === 'like' || type === 'follow' ? type : 'gift';
  // A like with every at 50 reads いいね 50 回, and without it いいね 1 回. A gift that has no name is
  // just called ギフト.
  const text = { like: `いいね ${every} 回`, follow: 'フォロー', gift: giftName || 'ギフト' }[kind];
  return (
    <>
      <TriggerPicture type={kind} giftName={giftName} giftId={giftIds?.[0]} />
      <span data-no-i18n={(kind === 'gift' && giftName !== undefined) || undefined}>{text}</span>
    </>
  );
}

/**
 * The option that leaves the plug open. It is looked up like a device's id, so no machine may have
 * an id equal to it.
 */
const LATER = '';

function Create({ project, isForNew = false, onClose }: ProjectWindowProps) {
  // Null means that nothing was chosen yet, which isn't the same as LATER. With the plugs A and B,
  // null gives A, the id of B gives B, and LATER gives none.
  const [chosen, choose] = useState<string | null>(null);
  const [wrong, setWrong] = useState('');
  useEffect(() => void readMachines(), []);
  // Until a reading is there, the select has one option that says so. A set can be made even then,
  // but without a plug.
  const room = machines.value;
  const plugs = room?.all.filter(isPlug) ?? [];
  // If a chosen plug is missing from a newer reading, this is undefined, and the select shows
  // LATER again.
  const plug = chosen === null ? plugs[0] : plugs.find(({ deviceId }) => deviceId === chosen);
  const isBusy = creation.value !== null;
  const create = async () => {
    // The message of the last try has to go first, or it would stay in view during the new one.
    // What makeProjectSet resolves to is shown as the new message, unless it is empty. It also
    // receives onClose, as nothing here closes the window after a set was made.
    setWrong('');
    setWrong(await makeProjectSet(project, plug, onClose));
  };
  return (
    <>
      <div class="game-outcome">
        {room?.problem ? (
          <p>
            <span>{room.problem}</span> <span>プラグはあとで行ごとに選べます。</span>
          </p>
        ) : (
          <p>{`押すと「リアルのセット」に「${project.name}」ができて開きます。`}</p>
        )}
        {wrong && (
          <p class="field-wrong" role="alert">
            {wrong}
          </p>
        )}
      </div>
      <div class="project-plug">
        <Select
          label="ブロワーにするプラグ："
          value={plug?.deviceId ?? LATER}
          disabled={isBusy}
          options={
            room
              ? [
                  ...plugs.map(({ deviceId, deviceName, deviceType }) => ({
                    value: deviceId,
                    label: `${deviceName || deviceId}（${deviceType || '?'}）`,
                    isName: true,
                  })),
                  { value: LATER, label: 'あとで行ごとに選ぶ' },
                ]
              : [{ value: LATER, label: '読み込み中…' }]
          }
          onChange={choose}
        />
      </div>
      <Button kind="main" icon="plus" startsFocused={isForNew} busy={isBusy} onPress={create}>
        {isBusy ? '作成中…' : '新しく作る'}
      </Button>
      <Button kind="quiet" disabled={isBusy} onPress={onClose}>
        閉じる
      </Button>
    </>
  );
}

import { useRef } from 'preact/hooks';
import { Button, IconButton, Segments, TickBox } from '../../ui/index.ts';
import { changeInGame, FASTEST, inGame, nextSpeed, SLOWEST, settingsIn, speedNote } from './in-game.ts';

const PLACE_MODES = [
  { value: 'normal', label: '通常' },
  { value: 'fall', label: '落下' },
  { value: 'snap', label: '吸着' },
  { value: 'fill', label: '埋める' },
];

const UNREAD = { running: false, available: false } as const;

export function InGameSettings() {
  const view = inGame.value.value ?? (inGame.state.value.is === 'failed' ? UNREAD : null);
  if (!view) return null;
  const settings = settingsIn(view);
  if (!settings) {
    return <p class="game-note">{view.running ? 'このサーバーでは使えません' : 'サーバー起動後に確認できます'}</p>;
  }
  const { rapid, reach, placemode, rapidspeed } = settings;
  return (
    <>
      <TickBox on={Boolean(rapid)} label="連打（高速設置）" onChange={(on) => changeInGame({ rapid: on })} />
      {rapidspeed && <RapidSpeed speed={rapidspeed} isInUse={Boolean(rapid)} />}
      <TickBox on={Boolean(reach)} label="遠くまで届く" onChange={(on) => changeInGame({ reach: on })} />
      <h4>置き方</h4>
      <Segments
        label="置き方"
        value={placemode ?? ''}
        options={PLACE_MODES}
        onChange={(mode) => changeInGame({ placemode: mode })}
      />
    </>
  );
}

interface RapidSpeedProps {
  speed: number | 'max';
  isInUse: boolean;
}

function RapidSpeed({ speed, isInUse }: RapidSpeedProps) {
  const lastNumber = useRef(2);
  if (speed !== 'max') lastNumber.current = speed;
  const step = (by: 1 | -1) => changeInGame({ rapidspeed: nextSpeed(speed, by, lastNumber.current) });
  return (
    <div class={`game-speed ${isInUse ? '' : 'game-speed-idle'}`}>
      <span>速さ</span>
      <IconButton icon="minus" label="遅く" disabled={speed === SLOWEST} onPress={() => step(-1)} />
      <output>{speed === 'max' ? 'MAX' : speed}</output>
      <IconButton icon="plus" label="速く" disabled={speed === FASTEST} onPress={() => step(1)} />
      <Button dense pressed={speed === 'max'} onPress={() => speed !== 'max' && changeInGame({ rapidspeed: 'max' })}>
        MAX
      </Button>
      <p class="game-note">{speedNote(speed)}</p>
    </div>
  );
}

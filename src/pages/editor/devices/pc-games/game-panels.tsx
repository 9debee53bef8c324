import { createRef } from 'preact';
import { useState } from 'preact/hooks';
import type { GameStatus, ModStatus } from '../../../../rules/devices/device-records.ts';
import { place } from '../../frame/place.ts';
import { Badge, Button, isDrawn, Lamp, Picture, Progress } from '../../ui/index.ts';
import { cardElsewhere, type GameCard, gameCard, modCard, type Told } from './game-card.ts';
import { GameCover } from './game-cover.tsx';
import { gameDo, gameStates } from './game-states.ts';
import { sendGameById } from './send-games.ts';

const panels = createRef<HTMLDivElement>();

/** False behind another tab, or while the list of sets is shown. */
export const arePanelsSeen = () => isDrawn(panels.current);

/** The PC games that the open set's rules reach. */
export function GamePanels({ ids }: { ids: readonly string[] }) {
  return (
    <div ref={panels} class="pc-games">
      {ids.map((id) => (
        <GamePanel key={id} id={id} />
      ))}
    </div>
  );
}

function GamePanel({ id }: { id: string }) {
  const game = sendGameById(id);
  const { name = id, art, icons = [], iconMore = 0, ownerOnly = false, mod = false } = game ?? {};
  const told = gameStates.value[id];
  const card = !place.inProgram
    ? cardElsewhere(mod)
    : mod
      ? modCard(told as Told<ModStatus>)
      : gameCard(told as Told<GameStatus>);
  return (
    <section class="panel pc-game">
      <GameCover name={name} picture={art} labels={['PC', ...(ownerOnly ? ['オーナーだけ'] : [])]}>
        {card.badge && <Badge>{card.badge}</Badge>}
      </GameCover>
      {icons.length > 0 && (
        <div class="pc-game-icons">
          {icons.map(({ url, label }) => (
            <span key={url} title={label}>
              <Picture address={url} />
            </span>
          ))}
          {iconMore > 0 && <small>{`＋${iconMore}`}</small>}
        </div>
      )}
      <State card={card} />
      {mod && told?.ok && <Folder id={id} told={told as ModStatus} />}
      <Deeds id={id} card={card} />
    </section>
  );
}

function State({ card: { lamp, word, isQuiet, percent, message, isBad } }: { card: GameCard }) {
  return (
    <>
      {percent !== undefined ? (
        <Progress part={percent / 100} text={word} />
      ) : (
        !isQuiet && (
          <p class="pc-game-state">
            <Lamp is={lamp} word={word} />
            {word}
          </p>
        )
      )}
      {message && <p class={isBad ? 'panel-bad' : 'panel-note'}>{message}</p>}
    </>
  );
}

/** Where a game is that the program hasn't installed itself. */
function Folder({ id, told }: { id: string; told: ModStatus }) {
  return (
    <div class="pc-game-folder">
      {told.found ? <strong data-no-i18n>{told.dir}</strong> : <span>（見つかりません）</span>}
      <div class="panel-buttons">
        <Button dense icon="folder" onPress={() => gameDo(id, 'pick-dir')}>
          場所を選ぶ
        </Button>
        {told.found && (
          <Button dense kind="quiet" onPress={() => gameDo(id, 'open-dir')}>
            フォルダを開く
          </Button>
        )}
      </div>
    </div>
  );
}

function Deeds({ id, card }: { id: string; card: GameCard }) {
  const { main, others } = card;
  const told = gameStates.value[id];
  /** What was known of the game when its start was pressed. The next word of it is newer. */
  const [startedAt, setStartedAt] = useState<typeof told>();
  const isStarting = startedAt !== undefined && startedAt === told;
  return (
    <>
      {main && (
        <Button
          kind="main"
          icon={main.does === 'launch' ? 'play' : 'download'}
          busy={isStarting}
          onPress={() => {
            if (main.does === 'launch') setStartedAt(told);
            return gameDo(id, main.does);
          }}
        >
          {isStarting ? '起動中…' : main.label}
        </Button>
      )}
      {main?.note && <p class="panel-note">{main.note}</p>}
      {others.length > 0 && (
        <div class="panel-buttons">
          {others.map(({ label, does }) => (
            <Button
              key={label}
              dense
              kind={does === 'uninstall' ? 'danger' : 'normal'}
              onPress={() => gameDo(id, does)}
            >
              {label}
            </Button>
          ))}
        </div>
      )}
    </>
  );
}

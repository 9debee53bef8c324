import { useEffect } from 'preact/hooks';
import { GuideLink } from '../../../frame/guide-link.tsx';
import { place } from '../../../frame/place.ts';
import { topTab } from '../../../frame/tabs.ts';
import { Badge, Button, Icon, LinkButton, Window } from '../../../ui/index.ts';
import { type Choice, type GameCard, type GP_WHERE, gpPopOf, gpRecentAdd, isOnTrial, standingOf } from '../cards.ts';
import { games, gpPopRead, ownSetsOf, popularity } from '../catalogue.ts';
import { GamePicture } from '../game-picture.tsx';
import { closeGameWindow, creation, makeSetOfChoice, type OnMade } from '../make-set.ts';
import { GiftSection, useGiftPreview } from './gift-section.tsx';
import { guidePageOf } from './guide-page.ts';
import { VideoLink } from './video-link.tsx';

interface InfoWindowProps {
  card: GameCard;
  /** Why the last attempt to make a set of it has failed. */
  wrong: string;
  /** Where the set goes in place of opening. */
  onMade?: OnMade | undefined;
}

/** All about a game, and the set that it comes with. */
export function InfoWindow({ card, wrong, onMade }: InfoWindowProps) {
  const { name, desc, about, catchText, tpls, open } = card;
  const preview = useGiftPreview(card);
  useEffect(() => void gpPopRead(), []);
  const [only, ...others] = tpls;
  const isSingle = others.length === 0;
  const made = isSingle ? `「${only?.name || name}」` : `「${name}」のセット`;
  const inGuide = topTab.value?.name === 'home' && 'ができます（はじめにの画面のまま）';
  const result = onMade ? inGuide : 'ができて開きます';
  const guide = guidePageOf(card);
  return (
    <Window
      wide
      title={
        <span class="game-title">
          <span data-no-i18n>{name}</span>
          {guide && <GuideLink page={guide} />}
          {isOnTrial(card, Date.now()) && <Badge>β版</Badge>}
          {gpRecentAdd(card, Date.now()) && <Badge>NEW</Badge>}
        </span>
      }
      busy={creation.value?.isInWindow === true}
      onClose={closeGameWindow}
      beside={
        <>
          {(about || desc) && <p class="game-about">{about || desc}</p>}
          <GiftSection preview={preview} />
          {!isSingle && (
            <section class="game-choices">
              <h3>どのひな形で作りますか？</h3>
              {tpls.map((choice) => (
                <CreateButton key={choice.id} card={card} choice={choice} onMade={onMade} />
              ))}
            </section>
          )}
        </>
      }
      foot={
        <>
          <p class="game-outcome">
            <span>{only ? result && `押すと「アクションセット」に${made}${result}。` : open?.note}</span>
            {/* In the same place, so that the button stays under the hand. */}
            {wrong ? (
              <span class="field-wrong" role="alert">
                {wrong}
              </span>
            ) : (
              only && <span>中身はあとから自由に変えられます。</span>
            )}
          </p>
          {isSingle && only && <CreateButton card={card} choice={only} onMade={onMade} isMain />}
          {!only && open && (
            <Button kind="main" icon="play" onPress={open.onPress}>
              {open.label}
            </Button>
          )}
          <Button kind="quiet" disabled={creation.value?.isInWindow === true} onPress={closeGameWindow}>
            閉じる
          </Button>
        </>
      }
    >
      <GamePicture card={card} />
      {catchText && <p class="game-catch">{catchText}</p>}
      {only && 'template' in only && <VideoLink template={only.template} />}
      <Tags card={card} />
      <Facts card={card} count={preview?.count} />
      {card.where === 'pc' && !place.inProgram && (
        <p>
          <LinkButton outside href="/download">
            <Icon name="download" />
            PCアプリをダウンロード
          </LinkButton>
        </p>
      )}
    </Window>
  );
}

interface CreateButtonProps extends Pick<InfoWindowProps, 'card' | 'onMade'> {
  choice: Choice;
  /** There is nothing to choose. */
  isMain?: boolean;
}

function CreateButton({ card, choice, onMade, isMain = false }: CreateButtonProps) {
  const { value: running } = creation;
  const isBusy = running?.isInWindow === true && running.choice === choice.id;
  const isHidden = 'template' in choice && choice.template.preview && !card.preview;
  const label = isMain ? '新しく作る' : `${choice.name || 'テンプレート'} で新しく作る`;
  return (
    <Button
      kind={isMain ? 'main' : 'normal'}
      icon="plus"
      busy={isBusy}
      disabled={running !== null && !isBusy}
      onPress={() => makeSetOfChoice(card, choice, { onMade })}
    >
      {isBusy ? '作成中…' : isHidden ? `${label}（非公開・自分だけ）` : label}
    </Button>
  );
}

function Tags({ card }: { card: GameCard }) {
  const standing = standingOf(card, games.value ?? [], popularity.value);
  const added = gpRecentAdd(card, Date.now());
  const own = ownSetsOf(card).length;
  return (
    <p class="game-tags">
      {added && <Badge>{`${added} 追加`}</Badge>}
      {own > 0 && <Badge>{`✓ 自分のセット ${own} 個（上の一覧から開けます）`}</Badge>}
      {standing > 0 && standing <= 3 && <Badge icon="trophy">{`人気 ${standing}位`}</Badge>}
    </p>
  );
}

const FEW = 10;
const PLACES: Readonly<Record<keyof typeof GP_WHERE, string>> = { pc: 'PCアプリ', web: 'ブラウザ', roblox: 'Roblox' };

function Facts({ card, count }: { card: GameCard; count: number | undefined }) {
  const { where, needs } = card;
  const users = gpPopOf(card, popularity.value);
  const needed =
    needs.length > 0 ? needs : [where === 'web' ? '配信ソフト（OBS など）に URL を貼るだけ' : 'Plumivo の PCアプリ'];
  return (
    <dl class="game-facts">
      <dt>必要なもの</dt>
      {needed.map((thing) => (
        <dd key={thing}>{thing}</dd>
      ))}
      <dt>動く場所</dt>
      <dd>{PLACES[where]}</dd>
      {/* These come later, and push nothing away. */}
      {count && (
        <>
          <dt>演出の数</dt>
          <dd>{`${count} 個`}</dd>
        </>
      )}
      {users >= FEW && (
        <>
          <dt>使っている配信者</dt>
          <dd>{`${users} 人`}</dd>
        </>
      )}
    </dl>
  );
}

/*
 * Lets the streamer pick a row and make a set from the template behind it. The same window serves
 * two lists: templates of a category, or kinds of a game, whose rows may have no template yet.
 * Rows are worked out anew from the shared signals at each render, and only the chosen id is kept.
 * What is chosen decides the side panel and whether there is a button to create.
 */
import { useEffect, useState } from 'preact/hooks';
import type { SetTemplate } from '../../../../rules/editor/games.ts';
import { failureText } from '../../saving/request.ts';
import { Badge, Button, Empty, Failed, Icon, Picture, Reading, Window } from '../../ui/index.ts';
import { categories, gamesState, gpLoad, templates } from '../catalogue.ts';
import { createSetFromTemplate, showMade } from '../make-set.ts';
import { VideoLink } from '../window/video-link.tsx';
import { closeTemplateModal, kindRows, type TemplateWindow, templateRows, tplPublicOnly } from './template-windows.ts';

/**
 * Without the posters, a check for 'kinds' is enough to tell `game` from `category`.
 */
type Shown = Exclude<TemplateWindow, { is: 'posters' }>;

/** Ready-made sets, or the ways to play a game, beside what one of them is. */
export function TemplateList({ shown }: { shown: Shown }) {
  const [chosenId, choose] = useState<number | null>(null);
  const [isCreating, setCreating] = useState(false);
  const [wrong, setWrong] = useState('');
  useEffect(() => void gpLoad(), []);

  const offered = tplPublicOnly(templates.value);
  const isOfKinds = shown.is === 'kinds';
  const rows = isOfKinds ? kindRows(offered, categories.value, shown.game) : templateRows(offered, shown.category);
  // An id that is not among the rows counts as no choice. Templates then fall back to the first
  // row, so a button is there at once; kinds wait for a press.
  const chosen = rows.find(({ id }) => id === chosenId) ?? (isOfKinds ? undefined : rows[0]);
  const template = chosen?.template;

  const create = async () => {
    if (!template) return;
    setWrong('');
    setCreating(true);
    // This does not go through gpCreate, so `creation` stays untouched and sets that exist already
    // raise no question. `isCreating` locks the rows and the button meanwhile.
    const made = await createSetFromTemplate(template);
    setCreating(false);
    // After a failure the window stays open with the reason, and the choice is kept for another
    // try.
    if ('reason' in made) return setWrong(made.reason);
    closeTemplateModal();
    showMade(made, true);
  };

  // With 5 templates on offer but none in this category, the second text is shown; with 0 on
  // offer, the third.
  const nothing = isOfKinds
    ? '種別がありません'
    : offered.length > 0
      ? 'このカテゴリのテンプレートがありません'
      : '公開テンプレートがありません';
  const failure = isOfKinds ? '種別の取得に失敗しました' : 'テンプレートの取得に失敗しました';
  // Looked at only when there are no rows: a list that is already there stays visible while it is
  // read again.
  const state = gamesState.value;
  return (
    <Window
      wide
      steady
      title="テンプレート"
      busy={isCreating}
      onClose={closeTemplateModal}
      beside={
        template ? (
          <Detail template={template} />
        ) : (
          <p>
            {chosen
              ? 'この種別のテンプレートがありません'
              : isOfKinds
                ? '種別を選んでください'
                : 'テンプレートを選択してください'}
          </p>
        )
      }
      foot={
        template && (
          <>
            <p class="game-outcome field-wrong" role="alert">
              {wrong}
            </p>
            <Button kind="main" busy={isCreating} onPress={create}>
              {isCreating ? '作成中…' : 'このテンプレートで作成'}
            </Button>
          </>
        )
      }
    >
      {rows.length > 0 ? (
        <div class="templates">
          {rows.map(({ id, name, picture }) => (
            <button
              key={id}
              type="button"
              class="template-row"
              aria-current={id === chosen?.id}
              disabled={isCreating}
              onClick={() => choose(id)}
            >
              <Picture address={picture}>
                <Icon name={isOfKinds ? 'folder' : 'box'} />
              </Picture>
              <span data-no-i18n>{name}</span>
            </button>
          ))}
        </div>
      ) : state.is === 'reading' ? (
        <Reading />
      ) : state.is === 'failed' ? (
        <Failed text={failureText(state, failure)} onRetry={gpLoad} />
      ) : (
        <Empty icon="box" text={nothing} />
      )}
    </Window>
  );
}

function Detail({ template }: { template: SetTemplate }) {
  const { name, thumbnail_url, description, has_world, has_plugins } = template;
  return (
    <>
      <h3 class="game-catch" data-no-i18n>
        {name}
      </h3>
      <Picture address={thumbnail_url} look="template-picture" />
      <VideoLink template={template} />
      {(has_world || has_plugins) && (
        <p class="game-tags">
          {has_world && <Badge icon="map">ワールド同梱</Badge>}
          {has_plugins && <Badge icon="tools">プラグイン同梱</Badge>}
        </p>
      )}
      <p class="game-about">{description}</p>
    </>
  );
}

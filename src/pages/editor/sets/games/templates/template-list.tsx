import type { ReadonlySignal } from '@preact/signals';
import { useEffect, useState } from 'preact/hooks';
import type { SetTemplate } from '../../../../../rules/editor/games.ts';
import { failureText } from '../../../saving/request.ts';
import { Badge, Button, Empty, Failed, Icon, Picture, Reading, Window } from '../../../ui/index.ts';
import { type ReadySets, readySets } from '../catalogue.ts';
import { createSetFromTemplate, showMade } from '../make-set.ts';
import { VideoLink } from '../window/video-link.tsx';
import { closeTemplateModal, kindRows, type TemplateWindow, templateRows, tplPublicOnly } from './template-windows.ts';

type Shown = Exclude<TemplateWindow, { is: 'posters' }>;

interface TemplateListProps {
  shown: Shown;
  from?: ReadySets;
  /** Makes a set of it, and closes the window. Gives the reason when it couldn't. */
  create?(template: SetTemplate): Promise<string>;
  /** How far that is. */
  progress?: ReadonlySignal<string>;
}

/** Ready-made sets, or the ways to play a game, beside what one of them is. */
export function TemplateList({ shown, from = readySets, create = createAndShow, progress }: TemplateListProps) {
  const [chosenId, choose] = useState<number | null>(null);
  const [isCreating, setCreating] = useState(false);
  const [wrong, setWrong] = useState('');
  useEffect(() => void from.read(), [from.read]);

  const offered = tplPublicOnly(from.templates.value);
  const isOfKinds = shown.is === 'kinds';
  const rows = isOfKinds ? kindRows(offered, from.categories.value, shown.game) : templateRows(offered, shown.category);
  const chosen = rows.find(({ id }) => id === chosenId) ?? (isOfKinds ? undefined : rows[0]);
  const template = chosen?.template;

  const start = async () => {
    if (!template) return;
    setWrong('');
    setCreating(true);
    setWrong(await create(template));
    setCreating(false);
  };

  const nothing = isOfKinds
    ? '種別がありません'
    : offered.length > 0
      ? 'このカテゴリのテンプレートがありません'
      : '公開テンプレートがありません';
  const failure = isOfKinds ? '種別の取得に失敗しました' : 'テンプレートの取得に失敗しました';
  const state = from.state.value;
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
            {isCreating && progress ? (
              <p class="game-outcome" role="status">
                {progress.value}
              </p>
            ) : (
              <p class="game-outcome field-wrong" role="alert">
                {wrong}
              </p>
            )}
            <Button kind="main" busy={isCreating} onPress={start}>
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
        <Failed text={failureText(state, failure)} onRetry={from.read} />
      ) : (
        <Empty icon="box" text={nothing} />
      )}
    </Window>
  );
}

async function createAndShow(template: SetTemplate): Promise<string> {
  const made = await createSetFromTemplate(template);
  if ('reason' in made) return made.reason;
  closeTemplateModal();
  showMade(made, true);
  return '';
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

import type { ComponentChildren } from 'preact';
import type { WebFlag, WebSound } from '../../../rules/editor/rules.ts';
import { FlagMenu } from '../flags/index.ts';
import { Badge, Button, Icon, IconButton, type IconName, Picture, Switch } from '../ui/index.ts';
import { Cause, type CauseProps } from './cause.tsx';
import { type RuleTag, ruleTags } from './tags.ts';

interface RuleCardProps extends CauseProps {
  /** As the streamer has set it, whatever the server knows by now. */
  isOn: boolean;
  picture: string | null;
  flag: WebFlag | null;
  flags: readonly WebFlag[];
  /** Which of them its gift is in. */
  roulettes: ComponentChildren;
  /** How many runs were asked for and have yet to begin. */
  waiting: number;
  onEdit(): unknown;
  onFlag(id: number | null): unknown;
  onFlags(): unknown;
  onSound(): unknown;
  onSwitch(on: boolean): unknown;
  onRun(): unknown;
  onListHidden(): unknown;
  onCopy(): unknown;
  onDelete(): unknown;
}

/** A rule, but for the place where it is put in order. */
export function RuleCard(props: RuleCardProps) {
  const { rule, isOn, picture, flag, flags, waiting } = props;
  const { name, sound, listHidden } = rule;
  return (
    <>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: keys have the name. */}
      <div
        class={`rule-edit ${isOn ? '' : 'rule-off'}`}
        title="クリックで編集"
        onClick={(event) => !isOnOtherButton(event) && props.onEdit()}
      >
        <Cause {...props} />
        <span class="rule-picture">
          <Picture address={picture}>
            <Icon name="photo" />
          </Picture>
        </span>
        <div class="rule-effect">
          <h3>
            <button type="button" class="rule-name" title={name} data-no-i18n={Boolean(name)}>
              {name || '(名前なし)'}
            </button>
          </h3>
          <div class="rule-tags">
            {ruleTags({ ...rule, enabled: isOn ? 1 : 0 }).map((tag) => (
              <Tag key={tag.icon} {...tag} />
            ))}
            <FlagMenu flag={flag} flags={flags} onChoose={props.onFlag} onManage={props.onFlags} />
            {props.roulettes}
            <SoundButton sound={sound} onPress={props.onSound} />
          </div>
        </div>
      </div>
      <div class="rule-controls">
        <div class="rule-live">
          <Switch bare on={isOn} label={isOn ? IS_ON : IS_OFF} onChange={(on) => void props.onSwitch(on)} />
          <Button icon="play" onPress={props.onRun}>
            実行
            {waiting > 0 && (
              <span class="rule-waiting" dir="ltr">
                <Icon name="clock" />
                {`×${waiting}`}
              </span>
            )}
          </Button>
        </div>
        <div class="rule-more">
          <IconButton
            icon={listHidden ? 'eyeOff' : 'eye'}
            label={listHidden ? IS_HIDDEN : IS_LISTED}
            onPress={props.onListHidden}
          />
          <IconButton icon="copy" label="コピー" onPress={props.onCopy} />
          <IconButton icon="trash" label="削除" danger onPress={props.onDelete} />
        </div>
      </div>
    </>
  );
}

function SoundButton({ sound, onPress }: { sound: WebSound | null; onPress(): unknown }) {
  return (
    <button
      type="button"
      class="tag-button rule-sound"
      title={sound ? 'オーディオを変更' : 'オーディオを追加'}
      onClick={() => onPress()}
    >
      <Icon name="speaker" />
      {sound ? (
        <>
          <span data-no-i18n>{sound.name || '(音源)'}</span>
          <span dir="ltr">{`${sound.volume}%`}</span>
        </>
      ) : (
        <span>追加</span>
      )}
    </button>
  );
}

const IS_ON = '使っています。押すとお休み（登録は残ります）';
const IS_OFF = 'お休み中（ギフトが来ても動かない）。押すと使います';
const IS_LISTED = 'ギフト表に出しています。押すと隠します（動きはそのまま）';
const IS_HIDDEN = 'ギフト表に出していません（動きはそのまま）。押すと出します';

/** Also for a button that its own press has taken out of the page. */
function isOnOtherButton({ target }: Event): boolean {
  return target instanceof Element && target.closest('button:not(.rule-name), .menu') !== null;
}

const TAG_ICONS: Readonly<Record<RuleTag['icon'], IconName | undefined>> = {
  rep: 'repeat',
  gap: 'hourglass',
  delay: 'clock',
  hide: 'eyeOff',
  off: undefined,
};

function Tag({ icon, texts, title }: RuleTag) {
  return (
    <Badge kind="quiet" icon={TAG_ICONS[icon]} title={title}>
      <span class="rule-tag" dir={icon === 'rep' ? 'ltr' : undefined}>
        {texts.map((text) => (
          <span key={text}>{text}</span>
        ))}
      </span>
    </Badge>
  );
}

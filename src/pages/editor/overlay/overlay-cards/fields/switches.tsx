import { Button, Switch, TickBox } from '../../../ui/index.ts';
import { settingOf } from '../card/card.ts';
import { isPlaying, playOrStopVideo } from '../card/commands.ts';
import { type FieldProps, labelOf } from './field-view.ts';

export function SwitchSetting(props: FieldProps) {
  const { card, field, value } = props;
  if (field.play) return <Video {...props} />;
  return <TickBox on={value === true} label={labelOf(field)} onChange={(on) => card.change(field.k, on)} />;
}

/** A video that can be switched off, with its sound, and tried. */
function Video({ card, field, value }: FieldProps) {
  const { k, sound, playLabel = k } = field;
  const isOn = isPlaying(card, k);
  return (
    <fieldset class="card-video" aria-label={labelOf(field)}>
      <span>{labelOf(field)}</span>
      <Button
        dense
        icon={isOn ? 'stop' : 'play'}
        title={
          isOn
            ? '終わりの動画を流して消します'
            : 'もう一度押すまで流し続けます（プレビューと配信の画面の両方）。画面を読み込み直すと、流れていても「再生」に戻ります'
        }
        onPress={() => playOrStopVideo(card, k, playLabel)}
      >
        {isOn ? '停止' : '再生'}
      </Button>
      <Switch on={value === true} label="動画" onChange={(on) => card.change(k, on)} />
      {sound && <Switch on={settingOf(card, sound) === true} label="音" onChange={(on) => card.change(sound, on)} />}
    </fieldset>
  );
}

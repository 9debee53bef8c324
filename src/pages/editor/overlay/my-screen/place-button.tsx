import { Button } from '../../ui/index.ts';
import { isPlaced, msTogglePlace } from './placing.ts';

interface PlaceButtonProps {
  part: string;
  /** Another page than the editor's knows itself whether it is there, and changes it. */
  isOn?: boolean;
  onToggle?(part: string): unknown;
}

/** On an overlay's card. It says whether the overlay is on my screen, and changes that. */
export function PlaceButton({ part, isOn = isPlaced(part), onToggle = msTogglePlace }: PlaceButtonProps) {
  return (
    <Button
      icon={isOn ? 'check' : 'desktop'}
      pressed={isOn}
      title={isOn ? 'マイ画面（配信で使う枠）に置いてあります。押すと外します' : 'マイ画面（配信で使う枠）に置きます'}
      onPress={() => onToggle(part)}
    >
      {isOn ? '配置済み' : 'マイ画面に配置'}
    </Button>
  );
}

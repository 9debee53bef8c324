import { Button } from '../ui/index.ts';
import { isPlaced, msTogglePlace } from './placing.ts';

/** On an overlay's card. It says whether the overlay is on my screen, and changes that. */
export function PlaceButton({ part }: { part: string }) {
  const isOn = isPlaced(part);
  return (
    <Button
      icon={isOn ? 'check' : 'desktop'}
      pressed={isOn}
      title={isOn ? 'マイ画面（配信で使う枠）に置いてあります。押すと外します' : 'マイ画面（配信で使う枠）に置きます'}
      onPress={() => msTogglePlace(part)}
    >
      {isOn ? '配置済み' : 'マイ画面に配置'}
    </Button>
  );
}

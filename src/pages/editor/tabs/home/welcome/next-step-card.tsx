import { Button, Icon, Progress } from '../../../ui/index.ts';
import type { NextStep } from '../next-step.ts';

export function NextStepCard({ title, text, button, onPress, done, total }: NextStep) {
  return (
    <section class="next-step">
      <h2>
        <Icon name="next" />
        つぎにやること
      </h2>
      {total > 0 && <Progress part={done / total} text={`はじめに　${done} / ${total} 終わりました`} />}
      <h3>{title}</h3>
      <p>{text}</p>
      <Button kind="main" onPress={onPress}>
        {button}
      </Button>
    </section>
  );
}

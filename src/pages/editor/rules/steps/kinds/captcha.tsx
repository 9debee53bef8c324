import { useContext } from 'preact/hooks';
import { CaptchaSettings, captchaName } from '../../../overlay/overlay-cards/index.ts';
import { LeaveRule } from '../leave-rule.ts';
import type { StepKind, StepProps } from '../step-kind.ts';

/** A puzzle over the streamer's game. */
export const captcha = {
  name: ({ card }) => captchaName(card),
  offer: null,
  Fields: CaptchaFields,
} satisfies StepKind;

function CaptchaFields({ step }: StepProps) {
  return <CaptchaSettings card={step.card} leave={useContext(LeaveRule)} />;
}

import type { Recording } from '../../../../../rules/editor/viewer-records.ts';
import { DayWithName, Figure } from '../parts.tsx';
import { clWhen } from './recording-facts.ts';

/** When it was, or the recording's own name where nobody knows. */
export function RecordingTime({ recording }: { recording: Recording }) {
  const { day, hours } = clWhen(recording);
  if (!day) return <b data-no-i18n>{recording.recording}</b>;
  return (
    <>
      <b>
        <DayWithName day={day} />
      </b>
      <Figure icon="clock" label="時間">
        {hours}
      </Figure>
    </>
  );
}

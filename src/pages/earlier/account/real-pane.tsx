import { KeysBox } from '../../editor/devices/lamps/keys-box.tsx';

/** What a rule needs to reach the streamer's room. */
export function RealPane() {
  return (
    <section class="real-pane panel">
      <KeysBox />
    </section>
  );
}

import { createSamplePeople } from '../../rules/overlay/sample-people.ts';

// The editor's translations may load later than this.
window.SamplePeople = createSamplePeople(Math.random, (text) => window.QVR_I18N?.tr(text) ?? text);

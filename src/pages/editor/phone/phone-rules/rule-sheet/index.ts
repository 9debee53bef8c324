/** One rule on the phone: what comes, what happens then, and how that looks and sounds. Loads when a rule is opened. */
export { editRule } from './editing.ts';
export { RuleFoot } from './rule-foot.tsx';
export { RuleForm } from './rule-form.tsx';
export { leaveRule } from './saving.ts';
export { SoundSheet } from './sound-sheet.tsx';

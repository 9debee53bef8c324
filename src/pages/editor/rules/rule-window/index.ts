/** The window in which a rule is made and changed. */
export { RuleWindow } from './rule-window.tsx';

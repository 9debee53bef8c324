/** The rules of the open set: what sets off what. */
export { openEdit, openedRule, openNew } from './opened-rule.ts';
export { actions, actionsSetId, actionsState, loadActions } from './rules.ts';
export { postAction } from './save-rule.ts';

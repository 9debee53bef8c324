/** The rules of the open set: what sets off what. */
export { closeRule, type OpenedRule, openEdit, openedRule, openNew } from './opened-rule.ts';
export { actions, actionsSetId, actionsState, loadActions, startRules } from './rules.ts';
export { postAction } from './save-rule.ts';
export {
  actionGames,
  actionUsesMc,
  actionUsesPavlok,
  actionUsesRoblox,
  actionUsesRobloxEgg,
  actionWebGames,
} from './uses.ts';

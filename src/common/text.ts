export { cutText, textOf } from '../rules/text.ts';

/*
 * Renders the editor's checklist alone into the page's body, with padding around it.
 */
import { render } from 'preact';
import { Checklist } from '../../src/pages/editor/checklist/index.tsx';

render(
  <main style={{ padding: '28px 32px' }}>
    <Checklist />
  </main>,
  document.body,
);

import type { MyScreenAspect } from '../../../../rules/records.ts';
import { PART_LINES } from '../../shared/icons.ts';
import { kindsByGroup, partLabel } from '../kinds.ts';
import { createKept, make } from '../make.ts';

/** What stands beside the picture: its shape, what can be added, and each part with its buttons. */

export interface PartRow {
  key: string;
  name: string;
  /** Always as many as before. */
  buttons: readonly PartButton[];
}

export interface PartButton {
  icon: keyof typeof PART_LINES;
  /** The state, and what a press does. */
  label: string;
  isOff?: boolean;
  press(): void;
}

export function createRows(onSelect: (key: string) => void) {
  const element = make('div', { className: 'msed-rows', tabIndex: -1 });
  const rows = new Map<string, PartRow>();
  const kept = createKept(element, (key) => {
    const name = make('button', { type: 'button', className: 'list-row' });
    name.addEventListener('click', () => onSelect(key));
    const row = make('div', { className: 'msed-row' }, name);
    rows.get(key)?.buttons.forEach((_, index) => {
      const button = make('button', { type: 'button', className: 'icon-button' });
      button.addEventListener('click', () => rows.get(key)?.buttons[index]?.press());
      row.append(button);
    });
    return row;
  });
  return {
    element,
    draw(shown: readonly PartRow[], selected: string | null) {
      const left = [...element.children].findIndex((row) => row.contains(document.activeElement));
      rows.clear();
      for (const row of shown) rows.set(row.key, row);
      const elements = kept.keep([...rows.keys()]);
      shown.forEach(({ key, name, buttons }, index) => {
        const [title, ...others] = (elements[index] as HTMLElement)
          .children as Iterable<Element> as HTMLButtonElement[];
        if (!title) return;
        if (title.textContent !== name) title.textContent = title.title = name;
        title.setAttribute('aria-current', String(key === selected));
        buttons.forEach(({ icon, label, isOff = false }, place) => {
          const button = others[place];
          if (!button) return;
          button.disabled = isOff;
          if (button.title === label) return;
          button.title = label;
          button.ariaLabel = label;
          button.innerHTML = drawing(icon);
        });
      });
      // The keyboard goes on at what takes the place of a part that was taken away.
      if (left === -1 || document.activeElement !== document.body) return;
      const next = element.children[left] ?? element.lastElementChild;
      (next?.querySelector('button') ?? element).focus();
    },
  };
}

interface BarOptions {
  onAspect(aspect: MyScreenAspect): void;
  onAdd(kind: string): void;
}

export function createBar({ onAspect, onAdd }: BarOptions) {
  const aspects = (['9:16', '16:9'] as const).map((aspect) => {
    const button = make('button', { type: 'button', className: 'segment' }, aspect);
    button.addEventListener('click', () => onAspect(aspect));
    return { aspect, button };
  });
  const menu = make('div', { className: 'menu', popover: 'auto', role: 'menu' });
  const opener = make('button', { type: 'button', className: 'button button-normal' }, '＋ 部品を追加 ▾');
  opener.popoverTargetElement = menu;
  opener.ariaHasPopup = 'menu';
  let placed: readonly string[] = [];

  // Made anew each time: what is placed already can't be chosen.
  menu.addEventListener('beforetoggle', (event) => {
    if ((event as ToggleEvent).newState !== 'open') return;
    menu.replaceChildren(
      ...[...kindsByGroup()].flatMap(([group, kinds]) => [
        make('p', { className: 'msed-group' }, group),
        ...kinds.map((kind) => {
          const isPlaced = placed.includes(kind);
          const row = make('button', { type: 'button', className: 'menu-row', role: 'menuitem', disabled: isPlaced });
          row.append(
            make('span', {}, partLabel(kind)),
            ...(isPlaced ? [make('span', { className: 'menu-end' }, '配置済み')] : []),
          );
          row.addEventListener('click', () => {
            menu.hidePopover();
            onAdd(kind);
          });
          return row;
        }),
      ]),
    );
  });
  menu.addEventListener('toggle', () => menu.querySelector<HTMLElement>('button:enabled')?.focus());
  menu.addEventListener('focusout', ({ relatedTarget: next }) => {
    if (next instanceof Node && next !== opener && !menu.contains(next)) menu.hidePopover();
  });
  menu.addEventListener('keydown', (event) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const rows = [...menu.querySelectorAll<HTMLElement>('button:enabled')];
    rows.at((rows.indexOf(document.activeElement as HTMLElement) + step) % rows.length)?.focus();
  });

  const shape = make(
    'div',
    { className: 'segments', role: 'group', ariaLabel: '比率' },
    ...aspects.map(({ button }) => button),
  );
  return {
    element: make(
      'div',
      { className: 'msed-bar' },
      make('span', { className: 'field-label' }, '比率'),
      shape,
      opener,
      menu,
    ),
    draw(shown: MyScreenAspect, kinds: readonly string[]) {
      placed = kinds;
      for (const { aspect, button } of aspects) button.ariaPressed = String(aspect === shown);
    },
  };
}

function drawing(icon: keyof typeof PART_LINES): string {
  return `<svg class="icon icon-line" viewBox="0 0 24 24" aria-hidden="true"><path d="${PART_LINES[icon]}"/></svg>`;
}

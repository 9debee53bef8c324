import { setTopTab, tabs, topTab } from './tabs.ts';

/** Everything that stands around the tabs. */
export function Frame() {
  return (
    <header class="frame-header">
      <nav class="frame-tabs">
        {tabs.value.map(({ name, label }) => (
          <button
            key={name}
            type="button"
            aria-current={name === topTab.value ? 'page' : undefined}
            onClick={() => setTopTab(name)}
          >
            {label}
          </button>
        ))}
      </nav>
    </header>
  );
}

import { useRef } from 'preact/hooks';
import { OV_TG, type OverlayTrigger } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { SITES, SiteLogo } from '../../../account/index.ts';
import { Chip, Icon, Switch, TextField, TriggerIcon, useHeightAs } from '../../../ui/index.ts';
import { filterByTrigger, filters, searchFor, siteButtons, toggleSite } from '../find/filters.ts';
import { previewAuto, togglePreviewAuto } from '../previews/switches.ts';

const TRIGGERS = Object.keys(OV_TG) as OverlayTrigger[];

/** The next letter may come at once, and each new list loads its previews. */
const PAUSE_MS = 200;

/** Finds an overlay by words, by what sets it in motion, and by site. */
export function FindBar() {
  const { trigger, words, sites } = filters.value;
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  // The list of shelves stands below it while the cards scroll, also when it takes two lines.
  const bar = useHeightAs<HTMLDivElement>('--find-height');
  return (
    <div ref={bar} class="find-bar">
      <div class="find-words">
        <Icon name="search" />
        <TextField
          bare
          search
          eager
          label="オーバーレイを探す"
          placeholder="オーバーレイを探す（例：花火・タイマー・抽選）"
          value={words}
          onChange={(typed) => {
            clearTimeout(pause.current);
            pause.current = setTimeout(searchFor, PAUSE_MS, typed);
          }}
        />
      </div>
      <div class="find-chips">
        <Chip chosen={!trigger} onPress={() => filterByTrigger(null)}>
          すべて
        </Chip>
        {TRIGGERS.map((one) => (
          <Chip key={one} chosen={trigger === one} onPress={() => filterByTrigger(one)}>
            <TriggerIcon kind={one === 'comment' ? 'chat' : one} />
            {OV_TG[one]}
          </Chip>
        ))}
      </div>
      <div class="find-chips find-sites">
        {siteButtons.map((site) => (
          <Chip
            key={site}
            label={`${SITES[site].name} で使えるオーバーレイだけ出す`}
            chosen={sites.includes(site)}
            onPress={() => toggleSite(site)}
          >
            <SiteLogo site={site} />
          </Chip>
        ))}
      </div>
      <span class="find-auto" title="プレビューを見本の人で自動で動かす（配信には出ません）">
        <Switch on={previewAuto.value} label="プレビューを動かす" onChange={togglePreviewAuto} />
      </span>
    </div>
  );
}

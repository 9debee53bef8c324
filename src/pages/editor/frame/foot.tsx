import { useRef } from 'preact/hooks';
import { boot } from '../boot.ts';
import { JA_VIEWER } from '../ui/index.ts';
import { LanguagePicker } from './language-picker.tsx';
import { place } from './place.ts';
import { siteHref } from './site-page.ts';

const GUIDE = {
  はじめての方へ: '/guide/quickstart/',
  使い方ガイド: '/guide/',
  よくある質問: '/guide/faq/',
  配信のヒント: '/media/',
};
const TERMS = {
  特定商取引法に基づく表記: '/tokushoho',
  利用規約: '/terms',
  プライバシーポリシー: '/privacy',
};

/** Below every tab: ways to the member site, and the product's name, which comes to light around the pointer. */
export function Foot() {
  const name = useRef<HTMLParagraphElement>(null);
  const light = ({ clientX, clientY }: PointerEvent) => {
    const { left = 0, top = 0 } = name.current?.getBoundingClientRect() ?? {};
    name.current?.style.setProperty('--light', `${clientX - left}px ${clientY - top}px`);
  };
  const isPartnerShown = boot.STUDIO_PARTNER_ENTRY && JA_VIEWER();
  const guide = {
    ...GUIDE,
    ...(!place.inProgram && { ダウンロード: '/download' }),
    ...(isPartnerShown && { パートナー制度: '/partner' }),
  };
  return (
    <footer
      class="frame-foot"
      onPointerMove={light}
      onPointerLeave={() => name.current?.style.removeProperty('--light')}
    >
      <div class="foot-columns">
        <Links title="ガイド" pages={guide} />
        <Links title="規約" pages={TERMS} />
        <LanguagePicker />
      </div>
      <p ref={name} class="foot-name" data-no-i18n>
        Plumivo Live Works
      </p>
    </footer>
  );
}

function Links({ title, pages }: { title: string; pages: Readonly<Record<string, string>> }) {
  return (
    <nav class="foot-links">
      <h2>{title}</h2>
      {Object.entries(pages).map(([label, path]) => (
        <a key={path} href={siteHref(path)} target="_blank" rel="noreferrer">
          {label}
        </a>
      ))}
    </nav>
  );
}

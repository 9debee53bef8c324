import { encode } from 'uqr';
import { siteHref } from '../../../frame/site-page.ts';
import { Badge, Icon } from '../../../ui/index.ts';

/** Where the app for phones is to be had: at the member site, as long as no store has it. */
const PAGE = '/iphone';

/** A press opens the page here, a look with the phone's camera there. */
export function PhoneApp() {
  const address = siteHref(PAGE);
  return (
    <a class="phone-app" href={address} target="_blank" rel="noreferrer">
      <img src="/Plumivo.png" alt="" width={56} height={56} />
      <span>
        <Badge>β版</Badge>
        <strong>iPhone アプリ 登場</strong>
        <span class="phone-store">
          <Icon name="phone" />
          App Store
        </span>
      </span>
      <QrCode text={address} />
    </a>
  );
}

function QrCode({ text }: { text: string }) {
  const { data, size } = encode(text, { border: 2 });
  const squares = data.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : [])));
  return (
    <svg class="qr-code" viewBox={`0 0 ${size} ${size}`} aria-hidden="true">
      <path d={squares.join('')} />
    </svg>
  );
}

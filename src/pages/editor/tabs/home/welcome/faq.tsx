import { siteHref } from '../../../frame/site-page.ts';
import { Icon, LinkButton } from '../../../ui/index.ts';

const FAQ = [
  {
    question: 'アプリは要りますか？',
    answer:
      'ギフト演出・ランキング・スマホのゲームは、サイトだけでも動きます。マイクラなど PC のゲームは PC 版アプリを使います。',
  },
  {
    question: 'どこに貼ればいいですか？',
    answer: 'OBS は「ブラウザ」、TikTok LIVE Studio は「リンク」に、カードの URL を貼るだけです。',
  },
];

export function Faq() {
  return (
    <section class="welcome-part">
      <header class="welcome-head">
        <h2>よくある質問</h2>
        <LinkButton outside href={siteHref('/guide/faq/')}>
          ほかの質問を見る
          <Icon name="next" />
        </LinkButton>
      </header>
      {FAQ.map(({ question, answer }, place) => (
        <details key={question} class="faq" open={place === 0}>
          <summary>
            <span class="faq-mark">Q</span>
            <span>{question}</span>
            <Icon name="open" />
          </summary>
          <p>
            <span class="faq-mark">A</span>
            <span>{answer}</span>
          </p>
        </details>
      ))}
    </section>
  );
}

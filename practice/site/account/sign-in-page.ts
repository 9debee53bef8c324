import type { Router } from 'express';

/**
 * The page behind the button of the program's login page. It hands the device token over as the real site does: by an
 * address that the system opens with the program.
 */
export function mountSignInPage(open: Router, token: string): void {
  open.get('/auth/app', (_request, response) => {
    response.type('html').send(`<!doctype html>
<html lang="ja">
<meta charset="utf-8">
<title>サインイン（練習用）</title>
<body style="font: 18px system-ui; text-align: center; padding-top: 20vh">
<p>練習用のメンバーサイトです。</p>
<p><a href="${signInAddress(token)}">アプリを開く</a></p>
</body>
</html>`);
  });
}

export function signInAddress(token: string): string {
  return `plumivo://auth?token=${encodeURIComponent(token)}`;
}

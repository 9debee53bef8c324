import type { Router } from 'express';
import { letIn } from '../editor/member.ts';

/**
 * Signs in the streamer's browser, and the program: the page behind the button of its login page hands the device token
 * over as the real site does, by an address that the system opens with the program.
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

  // Nobody is asked for a password here.
  open.get('/auth/google/web', (_request, response) => {
    letIn(response, token);
    response.redirect('/');
  });
}

export function signInAddress(token: string): string {
  return `plumivo://auth?token=${encodeURIComponent(token)}`;
}

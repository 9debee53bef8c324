/** Finds the texts that somebody reads where they are written. */
import { readdirSync, readFileSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import {
  type CallExpression,
  type Node,
  type SourceFile,
  type StringLiteral,
  SyntaxKind,
  type TemplateExpression,
} from 'typescript/ast';
import { API, TypeFlags } from 'typescript/sync';
import { isJapanese } from '../../src/pages/libraries/i18n/dictionary.ts';
import { HOME_SEASON_NEWS, shortNameOf } from '../../src/rules/editor/season-news.ts';
import { LANGUAGES, type ListedText } from '../build-languages.ts';

/** Pages that only developers open. They load no translation. */
const EARLIER = /^src\/pages\/earlier\/|^views.(?:streamer|admin)\.html$/u;
const PROJECTS = ['tsconfig.json', 'src/pages/tsconfig.json'];
/** A table's names may be what the page shows. */
const WHOLE: readonly SyntaxKind[] = [
  SyntaxKind.StringLiteral,
  SyntaxKind.NoSubstitutionTemplateLiteral,
  SyntaxKind.JsxText,
  SyntaxKind.Identifier,
];
/** `console.error`, `services.log.warn` and their like write down what happened. No page shows that. */
const LOG = /\b(?:console|log)\.\w+$/u;
const SQL = /^(?:CREATE|INSERT|SELECT|UPDATE|WITH) /u;

/** A text as it stands in the list, or would stand there, and the files that hold it. */
interface FoundText {
  ja: string;
  files: Set<string>;
}

export interface Collection {
  /** What the sources show and neither english.json nor not-shown.json has. */
  unlisted: FoundText[];
  /** What english.json has from a source that doesn't hold it any more, neither whole nor in pieces. */
  gone: ListedText[];
  /** The files that hold a text of the list as a whole. */
  filesOf(text: string): string[];
}

export function collectTexts(list: readonly ListedText[]): Collection {
  const notShown: string[] = JSON.parse(readFileSync(join(LANGUAGES, 'not-shown.json'), 'utf8'));
  const known = new Set([...list.map(({ ja }) => ja), ...notShown].flatMap((text) => [text, shapeOf(text)]));
  const found = new Map<string, FoundText>();
  const pieces = new Set<string>();

  function add(text: string, file: string, key = collapse(text)) {
    const ja = collapse(text);
    if (!isJapanese(ja) || SQL.test(ja)) return;
    const one = found.get(key) ?? { ja, files: new Set() };
    found.set(key, one);
    one.files.add(file);
  }

  const api = new API();
  for (const config of PROJECTS) {
    const [project] = api.createSnapshot({ openProjects: [resolve(config)] }).getProjects();
    if (!project) throw new Error(`No sources: ${config}`);
    for (const name of project.program.getSourceFileNames()) {
      const file = relative('.', name).replaceAll('\\', '/');
      const source =
        !EARLIER.test(file) && /^src\/.*(?<!\.test)\.tsx?$/u.test(file) && project.program.getSourceFile(name);
      // To ask for a type takes its time, and only a new text needs it.
      const isNumber = (text: string, value: Node) =>
        !known.has(shapeOf(collapse(text))) &&
        Boolean((project.checker.getTypeAtLocation(value)?.flags ?? 0) & TypeFlags.NumberLike);
      if (source) readSource(source, (text, key) => add(text, file, key), pieces, isNumber);
    }
  }
  api.close();
  for (const name of readdirSync('views').filter(
    (view) => view.endsWith('.html') && !EARLIER.test(join('views', view)),
  )) {
    const file = join('views', name);
    const html = readFileSync(file, 'utf8').replace(/<(script|style)[\s\S]*?<\/\1>|<!--[\s\S]*?-->/gu, '');
    for (const [, text = ''] of html.matchAll(/>([^<]+)</gu)) add(text, file);
  }

  for (const { name } of HOME_SEASON_NEWS) add(shortNameOf(name), 'src/rules/editor/season-news.ts');

  const isWritten = (text: string) =>
    found.has(text) || found.has(shapeOf(text)) || text.split(/\{\w+\}/u).every(isMadeOf(pieces));
  return {
    filesOf: (text) => [...((found.get(text) ?? found.get(shapeOf(text)))?.files ?? [])],
    unlisted: [...found].filter(([shape]) => !known.has(shape)).map(([, one]) => one),
    gone: list.filter(({ ja, where }) => /\.tsx?\b/u.test(where) && !isWritten(ja)),
  };
}

/** A sentence with values in it is found whatever the list calls them. Only a text that names them itself must agree. */
function shapeOf(text: string): string {
  return text.replace(/\{\w+\}/gu, '{}');
}

function collapse(text: string): string {
  return text.replace(/\s+/gu, ' ').trim();
}

function readSource(
  source: SourceFile,
  add: (text: string, key?: string) => void,
  pieces: Set<string>,
  isNumber: (text: string, value: Node) => boolean,
) {
  const visit = (node: Node) => {
    if (WHOLE.includes(node.kind)) {
      const { text } = node as StringLiteral;
      add(text);
      pieces.add(collapse(text));
    } else if (node.kind === SyntaxKind.TemplateExpression) {
      const { head, templateSpans } = node as TemplateExpression;
      const fixed = [head.text, ...templateSpans.map(({ literal }) => literal.text)];
      for (const piece of fixed) pieces.add(collapse(piece));
      if (isJapanese(fixed.join(''))) {
        const values = templateSpans.map(({ expression }) => isNumber(fixed.join('{}'), expression));
        add(sentence(fixed, values), shapeOf(collapse(fixed.join('{}'))));
      }
    } else if (node.kind === SyntaxKind.CallExpression) {
      const { expression } = node as CallExpression;
      if (LOG.test(source.text.slice(expression.pos, expression.end))) return;
    }
    node.forEachChild(visit);
  };
  visit(source);
}

/** A value is {num} when it is a number, else {x}. */
function sentence([head = '', ...rest]: readonly string[], numbers: readonly boolean[]): string {
  const used = { num: 0, x: 0 };
  return rest.reduce((text, piece, index) => {
    const name = numbers[index] ? 'num' : 'x';
    used[name]++;
    return `${text}{${name}${used[name] > 1 ? used[name] : ''}}${piece}`;
  }, head);
}

/** Pages put some sentences together from optional pieces, and the list has the whole ones. */
function isMadeOf(pieces: ReadonlySet<string>): (text: string) => boolean {
  return (text) => {
    const canEndAt = [true];
    for (let end = 1; end <= text.length; end++) {
      canEndAt[end] = canEndAt.some(
        (can, start) =>
          (can && /^[\s\d]$|^$/u.test(text.slice(start, end))) || (can && pieces.has(text.slice(start, end).trim())),
      );
    }
    return canEndAt[text.length] ?? false;
  };
}

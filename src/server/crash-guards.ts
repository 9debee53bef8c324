import type { Services } from './services.ts';

/** A fault that nobody caught costs one log line, never the live. */
export function installCrashGuards({ log }: Pick<Services, 'log'>): void {
  for (const kind of ['uncaughtException', 'unhandledRejection'] as const) {
    process.on(kind, (reason: unknown) => {
      // Loaded only now: most starts never need it.
      const { inspect } = process.getBuiltinModule('node:util');
      const text = reason instanceof Error ? (reason.stack ?? reason.message) : inspect(reason);
      log.log('crash', `${kind}: ${text}`);
      console.error(`[${kind}]`, text);
    });
  }
}

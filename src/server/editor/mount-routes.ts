import type { Express, Request } from 'express';
import { errorText } from '../../common/error-text.ts';
import { asRecord } from '../../rules/values.ts';
import { guard } from '../lib/guard.ts';
import { toldStatus } from '../lib/http-error.ts';
import { createInOrder, type InOrder } from '../lib/in-order.ts';
import type { Services } from '../services.ts';
import { askMemberSite, passSiteFile } from './member-site.ts';
import type { OpenSets } from './open-sets.ts';
import { type Asked, Onward, Refusal, type Routes, type SiteRoute } from './route.ts';

/** Answers the page's requests, at the member site or here. Gives the writes that are under way. */
export function mountRoutes(
  app: Express,
  services: Pick<
    Services,
    'config' | 'db' | 'emitters' | 'gate' | 'log' | 'overlayData' | 'overlayPush' | 'sitePull' | 'siteReads'
  >,
  openSets: OpenSets,
  routes: Routes,
): Pick<InOrder, 'done'> {
  const inOrder = createInOrder();

  for (const [name, route] of Object.entries(routes)) {
    const [method, path] = name.split(' ') as ['GET', string];
    const { requireAuth } = services.gate;
    app[method.toLowerCase() as 'get'](path, requireAuth, async (request, response, next) => {
      response.set('Cache-Control', 'no-store');
      try {
        if ('file' in route) return await passSiteFile(services, route, request, response);
        const given = await (typeof route === 'function' ? route(askedBy(request)) : answer(request, route));
        if (given instanceof Onward) {
          request.url = given.address ?? request.url;
          return next();
        }
        response.json(given);
      } catch (error) {
        const refusal = error instanceof Refusal ? error : refusalIn(error);
        if (!refusal) throw error;
        response.status(refusal.status).json(refusal.fields);
      }
    });
  }

  return inOrder;

  async function answer(request: Request, route: SiteRoute): Promise<object | undefined> {
    const asked = askedBy(request, route.set ? setOf(request) : null);
    const siteSet = asked.setId === null ? null : services.db.getLocalSetRemoteId(asked.setId);
    /** What changes a record waits for what came before it. */
    const inTurn = async <Result>(work: () => Result | Promise<Result>): Promise<Result> =>
      request.method === 'GET' ? work() : inOrder(recordOf(request), work);

    await route.first?.(asked);
    const { local } = route;
    if (!local || (openSets.isSiteMode() && (!route.set || siteSet !== null))) {
      return askMemberSite(services, request, route, { asked, siteSet, inTurn });
    }
    const answered = await inTurn(() => local(asked));
    if (request.method !== 'GET') {
      guard(services.log, 'web-relay', () => services.emitters.emitSettings());
      services.overlayPush.relayNotify();
    }
    return answered;
  }

  function setOf({ query, body }: Request): number | null {
    const named = query.setId ?? asRecord(body).setId;
    if (named === undefined) return services.overlayData.getActiveSetId();
    const setId = openSets.findSet(named);
    if (setId === null) throw new Refusal(404, { error: 'セットが見つかりません' });
    return setId;
  }
}

/** What another feature has refused, in its words. */
function refusalIn(error: unknown): Refusal | null {
  const status = toldStatus(error);
  const words = errorText(error);
  return status ? new Refusal(status, { error: words, message: words }) : null;
}

function askedBy({ params, query, body }: Request, setId: number | null = null): Asked {
  return { params: params as Asked['params'], query, body: asRecord(body), setId };
}

/** "/api/web/sets/7/rename" and "/api/web/sets/7/copy" are about one record; so is a save that names its id in the body. */
function recordOf({ path, body }: Request): string {
  const [kind, id = asRecord(body).id] = path.split('/').slice(3);
  return `${kind}/${id}`;
}

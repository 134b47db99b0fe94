import type { IncomingHttpHeaders } from 'node:http';
import type { JsonObject } from '../../shared/settings/records';
import type { Answer } from './answers';

/** One family's routes, such as "GET /api/projects". A path that ends in "/*" stands for all that begin so. */
export type RouteTable = Record<`${'GET' | 'POST'} /${string}`, RouteHandler>;

export type RouteHandler = (request: RouteRequest) => Answer | Promise<Answer>;

export interface RouteRequest {
  /** What stands in the place of the "*", as it arrived: still percent-encoded. */
  rest: string;
  /** A query parameter; its first value when there are several. */
  query: (name: string) => string | undefined;
  /** The query as it was sent. */
  search: string;
  /** The JSON body of a POST; empty for a GET and for a body that is no record. */
  body: JsonObject;
  headers: IncomingHttpHeaders;
  /** Turns false once the client has gone. */
  isAwaited: () => boolean;
}

/** Finds the handler of a request in the tables of all families. */
export class Router {
  private readonly exact = new Map<string, RouteHandler>();
  private readonly prefixes: [string, RouteHandler][] = [];

  constructor(tables: readonly RouteTable[]) {
    for (const [route, handler] of tables.flatMap((table) => Object.entries(table))) {
      if (this.exact.has(route)) throw new Error(`Two handlers for ${route}`);
      if (route.endsWith('/*')) this.prefixes.push([route.slice(0, -1), handler]);
      else this.exact.set(route, handler);
    }
  }

  find(method: string, path: string): { handler: RouteHandler; rest: string } | undefined {
    const route = `${method} ${path}`;
    const handler = this.exact.get(route);
    if (handler) return { handler, rest: '' };
    const prefix = this.prefixes.find(([start]) => route.startsWith(start));
    return prefix && { handler: prefix[1], rest: route.slice(prefix[0].length) };
  }
}

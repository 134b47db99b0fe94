import type { JsonObject } from '../../../shared/settings/records';

export interface OptOuts {
  skip_docs: boolean;
  skip_skill: boolean;
}

/** What a request does not want in the project. Clients of different age say it in different ways. */
export function requestedOptOuts(body: JsonObject): OptOuts {
  const all = body.skip_injection === true;
  return {
    skip_docs: all || body.skip_docs === true || body.skip_inject_docs === true || body.inject_docs === false,
    skip_skill:
      all || body.skip_skill === true || body.skip_inject_skill === true || body.inject_skill === false,
  };
}

/** The stored choices of a project, unless the request makes them anew. */
export function changedOptOuts(body: JsonObject, project: Partial<OptOuts>): OptOuts {
  return {
    skip_docs: Boolean(body.skip_docs ?? project.skip_docs),
    skip_skill: Boolean(body.skip_skill ?? project.skip_skill),
  };
}

/** The longest body that the endpoint takes. */
export const BODY_LIMIT = 65_536;

/** What the hook client and the agent tools' extensions post. */
export interface HookRequestBody {
  sessionId: string;
  token: string;
  agentType: string;
  /** Empty when the tool's own data names the event. */
  explicitEvent: string;
  payload: object;
  at: number;
}

/** The event counts even when what the tool says of it is too long to pass on. */
export function writeHookBody(body: HookRequestBody): string {
  const text = JSON.stringify(body);
  return text.length <= BODY_LIMIT ? text : JSON.stringify({ ...body, payload: {} });
}

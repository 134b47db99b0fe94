import type {
  EventName,
  MessageArgs,
  MessageName,
  RequestAnswer,
  RequestArgs,
  RequestName,
} from '../../shared/contract/codingArea';
import type { CodingAreaEvents } from '../../shared/contract/events';
import type { PackedEvents, PackedMembers, ReportingMembers } from '../../shared/contract/packedMembers';
import type { WorkbenchPersona } from '../../shared/persona';
import type { AppWindow } from '../desktop/types';

/** The trusted window page that a request or message came from. */
export interface Caller {
  window: AppWindow;
  persona: WorkbenchPersona;
}

type Repacked = PackedMembers & ReportingMembers;

/**
 * An answer to everything that a page may ask. Arguments come from a page: their types are what the page should have
 * sent, so a handler checks what it relies on and answers a failure record instead of throwing.
 */
export type AllRequestHandlers = {
  [K in RequestName]: (
    caller: Caller,
    ...args: K extends keyof Repacked ? Repacked[K] : RequestArgs<K>
  ) => RequestAnswer<K> | Promise<RequestAnswer<K>>;
};

export type AllMessageHandlers = {
  [K in MessageName]: (
    caller: Caller,
    ...args: K extends keyof PackedMembers ? PackedMembers[K] : MessageArgs<K>
  ) => void;
};

/** The handlers of one family. */
export type RequestHandlers = Partial<AllRequestHandlers>;
export type MessageHandlers = Partial<AllMessageHandlers>;

/** What travels with an event. */
export type Payload<K extends EventName> = CodingAreaEvents[K] extends undefined
  ? []
  : [payload: K extends keyof PackedEvents ? PackedEvents[K] : CodingAreaEvents[K]];

/** How services of the core tell the windows what happened. Sending to a closed window does nothing. */
export interface WindowEventsOut {
  toPersona<K extends EventName>(persona: WorkbenchPersona, event: K, ...payload: Payload<K>): void;
  broadcastToAllWindows<K extends EventName>(event: K, ...payload: Payload<K>): void;
  toOthers<K extends EventName>(caller: Caller, event: K, ...payload: Payload<K>): void;
}

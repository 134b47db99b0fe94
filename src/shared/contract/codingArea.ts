/*
 * Derives the type of the bridge object from the request, message and event interfaces, so a
 * signature is changed there and not here. Requests gain a promise around their answer, messages
 * keep their shape, and events become functions that subscribe.
 */
import type { CodingAreaEvents, CodingAreaMessages } from './events';
import type { CodingAreaRequests } from './requests';

export type RequestName = keyof CodingAreaRequests;
export type MessageName = keyof CodingAreaMessages;
export type EventName = keyof CodingAreaEvents;

export type RequestArgs<K extends RequestName> = Parameters<CodingAreaRequests[K]>;
export type RequestAnswer<K extends RequestName> = ReturnType<CodingAreaRequests[K]>;
export type MessageArgs<K extends MessageName> = Parameters<CodingAreaMessages[K]>;

export type Unsubscribe = () => void;

type Requests = { [K in RequestName]: (...args: RequestArgs<K>) => Promise<RequestAnswer<K>> };
type Subscriptions = {
  /**
   * A payload of `undefined`, as with `onProjectsChanged`, yields a callback without parameters.
   */
  [K in EventName]: (
    callback: CodingAreaEvents[K] extends undefined ? () => void : (payload: CodingAreaEvents[K]) => void,
  ) => Unsubscribe;
};

/** The one object through which a window page reaches the core process. */
export type CodingArea = Requests & CodingAreaMessages & Subscriptions;

/** The page's end of the wire to the core. */
export interface CorePort {
  request(name: string, args: unknown[]): Promise<unknown>;
  tell(name: string, args: unknown[]): void;
  subscribe(name: string, listener: (...payload: unknown[]) => void): () => void;
  stream(name: string, listener: (id: string, text: string) => Promise<void> | void): () => void;
}

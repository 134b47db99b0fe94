/** Cuts a stream of bytes into the texts that a NUL byte ends. */
export class MessageReader {
  #parts: Buffer[] = [];
  #receive: (text: string) => void;

  constructor(receive: (text: string) => void) {
    this.#receive = receive;
  }

  push(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#parts.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.#parts).toString();
      this.#parts = [];
      start = end + 1;
      this.#receive(text);
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start));
  }
}

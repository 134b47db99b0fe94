/**
 * One text that the page keeps in the browser. A text that an earlier version stored is read only while there is
 * no current one.
 */
export class StoredText {
  constructor(private readonly name: string) {}

  /** Undefined when nothing is stored or the storage cannot be read. */
  read(): string | undefined {
    try {
      return (
        (localStorage.getItem(this.key('kest')) ?? localStorage.getItem(this.key('varnet'))) || undefined
      );
    } catch {
      return undefined;
    }
  }

  /** Throws when the storage is full or closed. */
  write(text: string): void {
    localStorage.setItem(this.key('kest'), text);
  }

  remove(): void {
    localStorage.removeItem(this.key('kest'));
    localStorage.removeItem(this.key('varnet'));
  }

  private key(product: 'kest' | 'varnet'): string {
    return `${product}.browser.${this.name}.v1`;
  }
}

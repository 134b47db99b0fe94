/** Whether "mod" means the Command key here. */
export function detectIsMacPlatform(): boolean {
  const page = globalThis.navigator?.platform;
  return page ? /mac|iphone|ipad|ipod/i.test(page) : globalThis.process?.platform === 'darwin';
}

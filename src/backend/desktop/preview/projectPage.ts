import { INSPECTOR_BRIDGE_SCRIPT } from '../bridge/script';
import { scriptValue, withReadableErrors, withStart } from './markup';
import prelude from './prelude?script';

/** A page of the project, with the element picker and a stand-in for storage. */
export function projectPage(page: string, sourceFile: string, base = ''): string {
  const facts = `window.__KEST_DEFAULT_SOURCE_FILE__ = ${scriptValue(sourceFile)};`;
  // The page's own content policy would forbid them; it binds only what comes after it.
  const scripts = `<script>${facts}\n(() => {${prelude}})();</script>${INSPECTOR_BRIDGE_SCRIPT}`;
  return withStart(withReadableErrors(page), base + scripts);
}

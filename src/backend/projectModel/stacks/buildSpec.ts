import { isPlainObject } from '../../../shared/settings/plainObjects';
import { hostSystem } from '../hostSystem';
import { GO_ON_BOARD } from '../rules/crossTargets';
import { ARM_HMI } from './stackCatalog';

const BUILD_NODE_CLI = 'npm install --no-audit --no-fund && npm run build';

/**
 * The build command and build output of stacks whose sources come from the starter folders, or that nobody can know
 * yet. Null means that the stack has its own.
 */
export function buildSpec(config: unknown, lang: string): [command: string, artifact: string] | null {
  const { surface, frontend } = isPlainObject(config) ? config : {};
  if (ARM_HMI.includes(lang) || lang === 'custom' || lang === 'unknown' || frontend === 'custom')
    return ['', ''];
  if (lang === 'ts-node-cli') return [BUILD_NODE_CLI, 'target/summary.js'];
  if (surface !== 'web') return null;
  if (lang !== 'go') return ['', ''];
  const buildPage = frontend === 'react' ? `${BUILD_NODE_CLI} && ` : '';
  const environment = hostSystem.environment(GO_ON_BOARD);
  return [`${buildPage}${environment}go build -o target/device-console .`, 'target/device-console'];
}

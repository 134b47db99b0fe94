export type Environment = Record<string, string | undefined>;

/** An environment variable in its present form or, when that is empty, in its former one. */
export function readVariable(environment: Environment, name: `KEST_${string}`): string {
  return environment[name]?.trim() || environment[name.replace('KEST_', 'VARNET_')]?.trim() || '';
}

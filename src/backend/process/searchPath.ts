import { delimiter, dirname } from 'node:path';

/** The same environment, in which the programs of a folder are found first. */
export function withProgramsOf(folder: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const name = nameOfPath(env);
  return { ...env, [name]: [folder, ...(env[name]?.split(delimiter) ?? [])].join(delimiter) };
}

/** The same environment, in which a tool is found, if there is one. */
export function withTool(tool: string | undefined, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const isFound = !tool || env[nameOfPath(env)]?.split(delimiter).includes(dirname(tool));
  return isFound ? env : withProgramsOf(dirname(tool), env);
}

const nameOfPath = (env: NodeJS.ProcessEnv) =>
  env.PATH === undefined && env.Path !== undefined ? 'Path' : 'PATH';

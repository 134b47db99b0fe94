/** Source of a library that, loaded into a crashing program, tells where it crashed. */
export { default as NATIVE_CRASH_SHIM_C } from './crashShim.c?raw';

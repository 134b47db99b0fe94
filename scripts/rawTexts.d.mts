/*
 * Types the esbuild plugin that turns `?raw` imports into text.
 */
import type { Plugin } from 'esbuild';

export const esbuildRawTexts: Plugin;

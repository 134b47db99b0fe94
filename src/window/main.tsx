/*
 * Starts the window: fallback, URL parameters, persona, workbench, then the React tree. The
 * language import has to stay first, because modules run in import order and those below may look
 * up texts while they load.
 */
import './language/pageLanguage';
import { createRoot } from 'react-dom/client';
import type { CodingArea } from '../shared/contract/codingArea';
import { App } from './App';
import { installBrowserCodingAreaFallback } from './browserFallback/installFallback';
import { showPersona } from './pageIdentity';
import { completeCore } from './state/core';
import { readInitialWindowUrlParams } from './state/workspace/windowParameters';
import { Workbench } from './workbench';

declare global {
  interface Window {
    /** Put there by the desktop shell, or by the fallback in a plain browser. */
    codingArea?: Partial<CodingArea>;
  }
}

installBrowserCodingAreaFallback();
const parameters = readInitialWindowUrlParams();
showPersona(parameters.persona);

/**
 * Reads window.codingArea, so the fallback must have been installed by now.
 */
const workbench = new Workbench(completeCore(window.codingArea ?? {}), parameters);
workbench.start();
const root = document.getElementById('root');
if (root) createRoot(root).render(<App workbench={workbench} />);

/*
 * Builds the page object from the backend, the window link and the parameters in the address, then
 * draws the app with it and starts it.
 */
import { createRoot } from 'react-dom/client';
import { t } from '../../shared/language';
import '../../ui/chineseFont.css';
import { HubApp } from './frame/HubApp';
import { askBackend } from './page/backend';
import { HubPage } from './page/HubPage';
import { readPageParameters } from './page/parameters';
import { connectToWindow } from './page/windowLink';

const page = new HubPage(askBackend, connectToWindow(), readPageParameters(location.search));
document.title = t('ui.f5f9f0354e45');
document.documentElement.dataset.persona = page.parameters.persona;

const root = document.getElementById('root');
if (root) createRoot(root).render(<HubApp page={page} />);
// Runs even without a root element; nothing waits for it to finish.
void page.start();

/*
 * Starts the hub page: it gives one HubPage the backend, the link to the surrounding window and
 * the parameters of the address, then draws it and sets it going.
 */
import { createRoot } from 'react-dom/client';
import { say } from '../shared/language';
import '../ui/chineseFont.css';
import { HubApp } from './frame/HubApp';
import { askBackend } from './page/backend';
import { HubPage } from './page/hubPage';
import { readPageParameters } from './page/parameters';
import { connectToWindow } from './page/windowLink';

const page = new HubPage(askBackend, connectToWindow(), readPageParameters(location.search));
document.title = say('Pelm — Project Hub');
document.documentElement.dataset.persona = page.parameters.persona;

// The page is hidden at first, and would only load them with its first drawing.
for (const family of ['IBM Plex Sans Variable', 'Lilex'])
  document.fonts.load(`13px "${family}"`).catch(() => {});

const root = document.getElementById('root');
if (root) createRoot(root).render(<HubApp page={page} />);
// Not awaited, as start() ends in an endless loop and never resolves.
void page.start();

import { buildPelmIcon32SvgMarkup } from '../identity/appIcon/markup';
import { readInitialWindowUrlParams } from '../state/workspace/windowParameters';

// What a window shows until its own script has been loaded: whose it is and where its parts are. No text, because
// the language is not known yet. The workbench's first drawing replaces it.
const { persona } = readInitialWindowUrlParams();
document.documentElement.dataset.persona = persona;
const root = document.getElementById('root');
if (root) {
  root.innerHTML = `
    <div class="app-shell">
      <header class="top-bar">
        <div class="top-bar-group">
          <span class="nav-expandable-btn">${buildPelmIcon32SvgMarkup(persona)}</span>
        </div>
      </header>
      <div class="workspace-body">
        <aside class="sidebar"><div class="sidebar-hub"></div></aside>
        <main class="terminal-stage">
          <div class="stage-view">
            <div class="terminals">
              <div class="terminals-header"></div>
              <div class="terminal-sheets"><div class="terminal-sheet-empty"></div></div>
            </div>
          </div>
        </main>
      </div>
      <footer class="status-bar"></footer>
    </div>`;
  root.querySelector('svg')?.classList.add('persona-icon');
}
// The first text finds it there, and is laid out once.
document.fonts.load('13px "IBM Plex Sans Variable"').catch(() => {});

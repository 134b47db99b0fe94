import { join } from 'node:path';
import { app, BrowserWindow } from 'electron';

function openWindow(): void {
  const window = new BrowserWindow({
    width: 1200,
    height: 800,
    backgroundColor: '#FAF8F5',
    title: 'Kest · Electron Desktop App',
    webPreferences: { preload: join(__dirname, '../preload/index.js') },
  });
  // The development server gives its address; a built application has the page as a file.
  const address = process.env.ELECTRON_RENDERER_URL;
  if (address) window.loadURL(address);
  else window.loadFile(join(__dirname, '../renderer/index.html'));
}

app.whenReady().then(() => {
  openWindow();
  app.on('activate', () => {
    if (BrowserWindow.getAllWindows().length === 0) openWindow();
  });
});
app.on('window-all-closed', () => app.quit());

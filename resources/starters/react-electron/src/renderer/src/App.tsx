/*
 * Draws a page with the platform that the browser reports and a counter of clicks. The count is
 * the component's state: the buttons raise it or set it to 0, and React then draws it again.
 */
import { useState } from 'react';

/**
 * Stands outside the component, so both cards share one object and no render makes it anew.
 */
const card = { padding: 16, border: '1px solid #D8D4CD', borderRadius: 8, background: '#FFFFFF' };

export function App() {
  const [clicks, setClicks] = useState(0);
  return (
    <main style={{ padding: 32, background: '#FAF8F5', color: '#282C33', fontFamily: 'system-ui' }}>
      <h1>Kest · TypeScript + React + Electron</h1>
      <p>Running on Desktop Host OS (macOS / Windows 11)</p>
      <div style={{ display: 'flex', gap: 16, marginBlock: 24 }}>
        <section style={card}>
          <h2>Platform</h2>
          <p>{navigator.platform}</p>
        </section>
        <section style={card}>
          <h2>Clicks</h2>
          <p>{clicks}</p>
        </section>
      </div>
      <button id="btn-increment" type="button" onClick={() => setClicks(clicks + 1)}>
        Increment
      </button>{' '}
      <button id="btn-reset" type="button" onClick={() => setClicks(0)}>
        Reset
      </button>
    </main>
  );
}

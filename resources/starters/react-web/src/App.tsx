/**
 * Draws a fixed heading and one line of text, without props or state.
 */
export function App() {
  return (
    <main style={{ padding: 32, background: '#FAF8F5', color: '#282C33', fontFamily: 'system-ui' }}>
      <h1>Kest · TypeScript + React (Web Server + Web Page)</h1>
      <p>Running on Desktop Host OS (macOS / Windows 11)</p>
    </main>
  );
}

import { createRoot } from 'react-dom/client';
import type { CodingArea } from '../shared/contract/codingArea';

declare const codingArea: CodingArea;

const root = document.getElementById('root');
if (root) {
  codingArea.getWindowPersona().then((persona) => createRoot(root).render(<h1>{persona}</h1>));
}

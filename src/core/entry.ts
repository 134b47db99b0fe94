// The browser starts first: it takes as long as the services take to load.
import './start';

await import('./main');

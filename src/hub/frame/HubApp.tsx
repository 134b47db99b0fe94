import { Provider } from 'jotai';
import { type HubPage, HubProvider } from '../page/hubPage';
import { Hub } from './Hub';

/** Draws a page and follows its state. */
export function HubApp({ page }: { page: HubPage }) {
  return (
    <Provider store={page.store}>
      <HubProvider value={page}>
        <Hub />
      </HubProvider>
    </Provider>
  );
}

import {
  type BrowserStatus,
  type DomQuery,
  INTERACTION_STATES,
  LOAD_CONDITIONS,
  type QueryDomResult,
  type VisualTestRequest,
  type VisualTestResult,
} from '../checks/visual-tests.ts';
import { family, operation, outside } from './operation.ts';
import { filled, flag, listOf, number, oneOf, optional, record, type Shape, saying, text } from './shapes.ts';

const componentName = saying('componentName is required', filled);
const state = oneOf(...INTERACTION_STATES);

const someSelectors: Shape<string[]> = (value, name) => {
  listOf(text)(value, name);
  if ((value as string[]).length === 0) throw new Error(`${name} is empty.`);
};

export const visualTests = family({
  runVisualTest: operation<VisualTestRequest, VisualTestResult>(
    outside.post('/api/run-visual-test', 'readable', 'Failed to run visual test'),
    record<VisualTestRequest>({
      componentName,
      storybookBaseUrl: optional(text),
      storyExports: optional(listOf(text)),
      states: optional(listOf(state)),
      compareToBaseline: optional(flag),
      updateBaseline: optional(flag),
    }),
  ),
  queryDom: operation<DomQuery, QueryDomResult>(
    outside.post('/api/query-dom', 'readable', 'Failed to query DOM'),
    record<DomQuery>({
      componentName,
      selectors: saying('selectors must be a non-empty array of CSS selector strings', someSelectors),
      storybookBaseUrl: optional(text),
      storyExport: optional(text),
      state: optional(state),
      waitUntil: optional(oneOf(...LOAD_CONDITIONS)),
      timeoutMs: optional(number),
    }),
  ),
  getPlaywrightBrowserStatus: operation<void, BrowserStatus>(
    outside.get('/api/playwright-browser-status', 'readable', 'Failed to read browser status'),
  ),
  /** What the installer says meanwhile comes on the stream "browser-install". */
  installPlaywrightBrowser: operation<void, BrowserStatus>(
    outside.post('/api/install-playwright-browser', 'readable', 'Failed to install browser'),
  ),
});

import {
  type BrowserStatus,
  INTERACTION_STATES,
  LOAD_CONDITIONS,
  type QueryDomResult,
  type VisualTestResult,
} from '../checks/visual-tests.ts';
import { family, operation, outside } from './operation.ts';
import {
  filled,
  flag,
  listOf,
  number,
  oneOf,
  optional,
  record,
  type Shape,
  type Shaped,
  saying,
  text,
} from './shapes.ts';

const componentName = saying('componentName is required', filled);
const state = oneOf(...INTERACTION_STATES);

const someSelectors: Shape<string[]> = (value, name) => {
  listOf(text)(value, name);
  if ((value as string[]).length === 0) throw new Error(`${name} is empty.`);
};

const visualTest = record({
  componentName,
  /** The active platform's, when left out. */
  storybookBaseUrl: optional(text),
  /** As the stories are called, not their exports' identifiers. All of them, when left out or empty. */
  storyExports: optional(listOf(text)),
  /** "default" alone, when left out or empty. */
  states: optional(listOf(state)),
  compareToBaseline: optional(flag),
  /** Comes before a comparison. */
  updateBaseline: optional(flag),
});
export type VisualTestRequest = Shaped<typeof visualTest>;

const domQuery = record({
  componentName,
  selectors: saying('selectors must be a non-empty array of CSS selector strings', someSelectors),
  storybookBaseUrl: optional(text),
  /** As the story is called, not its export's identifier. All stories, when left out. */
  storyExport: optional(text),
  state: optional(state),
  waitUntil: optional(oneOf(...LOAD_CONDITIONS)),
  /** In milliseconds. */
  timeoutMs: optional(number),
});
export type DomQuery = Shaped<typeof domQuery>;

export const visualTests = family({
  runVisualTest: operation<VisualTestResult>(
    outside.post('/api/run-visual-test', 'readable', 'Failed to run visual test'),
  ).taking(visualTest),
  queryDom: operation<QueryDomResult>(outside.post('/api/query-dom', 'readable', 'Failed to query DOM')).taking(
    domQuery,
  ),
  getPlaywrightBrowserStatus: operation<BrowserStatus>(
    outside.get('/api/playwright-browser-status', 'readable', 'Failed to read browser status'),
  ),
  /** What the installer says meanwhile comes on the stream "browser-install". */
  installPlaywrightBrowser: operation<BrowserStatus>(
    outside.post('/api/install-playwright-browser', 'readable', 'Failed to install browser'),
  ),
});

/** Checks stories with the library's own axe-core. */
import type { AxeResults, NodeResult, RunOptions } from 'axe-core';
import { besideStory, ownClasses, selectorFor } from './dom.ts';
import { messageOf } from './faults.ts';
import type { CanvasA11yNode, CanvasA11yStoryResult, CanvasA11yViolation } from './protocol.ts';
import type { Canvas, StartTool } from './tool.ts';

/** What Storybook's own accessibility checks look at. */
const TAGS = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'best-practice'];
/** They are about whole pages, and a story is a part of one. */
const PAGE_RULES = ['region', 'page-has-heading-one', 'landmark-one-main', 'bypass', 'html-has-lang'];
/**
 * Tags choose the rules, then the page rules are switched off by id. Without `elementRef`,
 * `readNode` would get no element to build a lasting selector from.
 */
const OPTIONS: RunOptions = {
  runOnly: { type: 'tag', values: TAGS },
  rules: Object.fromEntries(PAGE_RULES.map((id) => [id, { enabled: false }])),
  elementRef: true,
};
/** For what fades in; until then nobody can tell its colours. */
const MOST_PATIENCE_MS = 1000;
/** React counts them up, so the next rendering has others. */
const GENERATED_ID = /#(\\:|«|_)r/;

type Checker = typeof import('axe-core');
/**
 * Holds the promise rather than the checker, so calls that overlap share one import. A failed
 * import is kept as null too, and isn't tried again before the page reloads.
 */
let loading: Promise<Checker | null> | undefined;

function loadChecker(): Promise<Checker | null> {
  loading ??= import('$corvalen-canvas/axe').then(
    ({ default: checker }) => checker,
    () => null,
  );
  return loading;
}

export const axeAvailable = async (): Promise<boolean> => Boolean(await loadChecker());

type Findings = Pick<CanvasA11yStoryResult, 'violations' | 'passCount' | 'incompleteCount'>;

/**
 * Throws without axe-core, so `check` asks `axeAvailable` first. The counts are of rules, not of
 * elements: one rule passed by ten elements adds 1 to `passCount`.
 */
export async function runAxe(element: Element): Promise<Findings> {
  const checker = await loadChecker();
  if (!checker) throw new Error('axe-core is not installed in this component library');
  const { violations, passes, incomplete } = await checker.run({ include: [element, ...besideStory()] }, OPTIONS);
  return { violations: violations.map(readViolation), passCount: passes.length, incompleteCount: incomplete.length };
}

function readViolation(violation: AxeResults['violations'][number]): CanvasA11yViolation {
  const { id, impact = null, help, helpUrl, description, nodes } = violation;
  return { id, impact, help, helpUrl, description, nodes: nodes.map(readNode) };
}

function readNode({ target, html, failureSummary = '', element }: NodeResult): CanvasA11yNode {
  const found = target.map(String).join(' ');
  // A target such as `#\:r1\:` matches `GENERATED_ID` and is replaced; `#save` stays as axe-core
  // found it.
  return { target: element && GENERATED_ID.test(found) ? lastingSelector(element) : found, html, failureSummary };
}

/** Reads well where the element's tag and classes are enough. */
function lastingSelector(element: Element): string {
  // A button with the own classes `a` and `b` gives `button.a.b`, which is taken only if nothing
  // else in the document matches it.
  const named = [element.localName, ...ownClasses(element).map((name) => CSS.escape(name))].join('.');
  return document.querySelectorAll(named).length === 1 ? named : selectorFor(element);
}

async function settle(): Promise<void> {
  // An endless animation never finishes, so waiting for it would always cost the full second. A
  // cancelled one rejects `finished`, which mustn't end the check.
  const ending = document
    .getAnimations()
    .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
    .map(({ finished }) => finished.catch(() => {}));
  await Promise.race([Promise.all(ending), new Promise((resolve) => setTimeout(resolve, MOST_PATIENCE_MS))]);
}

async function check(canvas: Canvas, storyIds: string[], isWanted: () => boolean): Promise<void> {
  if (!(await axeAvailable())) return canvas.post({ type: 'a11y-unavailable' });
  const { classList } = document.documentElement;
  const { scrollX: left, scrollY: top } = window;
  classList.add('corvalen-checking');
  try {
    const results: CanvasA11yStoryResult[] = [];
    for (const [done, storyId] of storyIds.entries()) {
      // Asked before each story: an outdated run completes the story it is at, then leaves without
      // a result, though `finally` still restores the page.
      if (!isWanted()) return;
      // `done` counts the stories already checked, so three stories report 0, 1 and 2 of 3.
      canvas.post({ type: 'a11y-progress', done, total: storyIds.length });
      const { element, name } = await canvas.visit(storyId);
      await settle();
      results.push({ storyId, storyName: name, ...(await runAxe(element)) });
    }
    canvas.post({ type: 'a11y-result', results });
  } catch (error) {
    // One story that fails ends the run, and the results gathered before it aren't sent.
    canvas.post({ type: 'a11y-error', message: messageOf(error) });
  } finally {
    await canvas.show();
    // Only after `show`, since the visits have changed what the page holds and how far it scrolls.
    window.scrollTo({ left, top, behavior: 'instant' });
    classList.remove('corvalen-checking');
  }
}

export const accessibility: StartTool = (canvas) => {
  let runs = 0;
  let running = Promise.resolve();
  return {
    messages: {
      // All stories have the same place, so one run waits for the other, which ends early.
      a11y: ({ storyIds }) => {
        runs += 1;
        // Each run keeps its own number: a second request raises `runs` to 2, and the first, with
        // 1, is no longer wanted.
        const own = runs;
        running = running.then(() => check(canvas, storyIds, () => own === runs));
      },
    },
  };
};

/*
 * Runs accessibility checks through the canvas bridge and shows their outcome. The bridge's state
 * decides which view appears: a missing axe-core, a running check, results, or else an
 * introduction or error. Buttons only ask the bridge to run; what it finds returns through the
 * store and renders the panel again. From a result, an element can be outlined in its story, which
 * may first have to be opened, or a violation can be passed to the agent.
 */
import './canvas-a11y.css';
import { CircleAlert, CircleCheck, ExternalLink, History, Sparkle } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type {
  CanvasA11yStoryResult,
  CanvasA11yViolation,
  CanvasStoryEntry,
} from '../../../../common/canvas/protocol.ts';
import { counted } from '../../../../common/text/counted.ts';
import { requestChange } from '../../../agent/request-change.ts';
import { useAgentRunning } from '../../../agent/run.ts';
import { Badge, Button, Heading, Icon } from '../../../kit/kit.ts';
import { useStore } from '../../../store/store.ts';
import { IconButton } from '../../controls/icon-button.tsx';
import { isCheckOld, selectedStory } from '../../frame/bridge-state.ts';
import type { CanvasBridge } from '../../frame/canvas-bridge.ts';
import { a11yFixPrompt } from '../../requests/story-requests.ts';
import { Busy } from '../busy.tsx';
import { componentResults, countViolations } from './component-results.ts';

interface CanvasA11yProps {
  bridge: CanvasBridge;
  componentStories: CanvasStoryEntry[];
}

/** Has the accessibility checker look at stories, and shows what it finds. */
export function CanvasA11y(props: CanvasA11yProps) {
  // What is left in `found` holds the results, renamed this way because the local `results` are
  // narrowed to the component's stories.
  const { running, progress, unavailable, error, ...found } = useStore(props.bridge.state, (now) => now.a11y);
  const results = componentResults(found.results, props.componentStories);
  if (unavailable) {
    return (
      <div className="canvas-panel__content">
        <p className="canvas-panel__hint">
          <strong>axe-core isn’t installed in this component library.</strong> Ask the agent to install{' '}
          <code>axe-core</code> as a dev dependency, then check again.
        </p>
        <Actions {...props} isAgain />
      </div>
    );
  }
  // Comes before the results, so those of an earlier check don't show while a new one runs.
  if (running) {
    // `done` counts finished stories, so the one being checked is the next: with 2 of 5 done it
    // says 3 of 5. The minimum keeps it from saying 6 of 5 once all are done.
    const label = progress
      ? `Checking story ${Math.min(progress.done + 1, progress.total)} of ${progress.total}…`
      : 'Checking…';
    return (
      <div className="canvas-panel__content">
        <Busy label={label} />
      </div>
    );
  }
  if (results) return <Results {...props} results={results} />;
  return (
    <div className="canvas-panel__content">
      {error === null ? (
        <p className="canvas-panel__hint">
          Check this story, or every story of the component, for accessibility problems: contrast, labels, roles and
          keyboard access. It uses axe-core, the same rules as Storybook’s accessibility addon. Each problem you find
          can be shown in the canvas or fixed with AI.
        </p>
      ) : (
        <p className="canvas-panel__failure" role="alert">
          {error}
        </p>
      )}
      <Actions {...props} />
    </div>
  );
}

/**
 * The buttons depend on how many stories the component has. With one, a single button checks it,
 * and a second would do the same. With several, the selected one can also be checked alone. With
 * none, only a selected story can be checked. `isAgain` merely makes the main button less
 * prominent.
 */
function Actions({ bridge, componentStories, isAgain = false }: CanvasA11yProps & { isAgain?: boolean }) {
  const selected = useStore(bridge.state, selectedStory);
  const count = componentStories.length;
  return (
    <div className="canvas-panel__actions">
      {count > 0 && (
        <Button
          variant={isAgain ? 'secondary' : 'primary'}
          size="small"
          onClick={() => bridge.runA11y(componentStories.map(({ id }) => id))}
        >
          {count > 1 ? `Check all ${count} stories` : 'Check this story'}
        </Button>
      )}
      {selected && count !== 1 && (
        <Button variant="secondary" size="small" onClick={() => bridge.runA11y([selected.id])}>
          Just this story
        </Button>
      )}
    </div>
  );
}

interface ResultsProps extends CanvasA11yProps {
  results: CanvasA11yStoryResult[];
}

/**
 * Ranks for sorting, where the lowest comes first. A violation without an impact is treated as
 * minor, here and for its badge.
 */
const IMPACTS = { critical: 0, serious: 1, moderate: 2, minor: 3 };
const VERDICT_ICONS = { old: History, failing: CircleAlert, passed: CircleCheck };
/**
 * `as const` keeps the literal types, so the values can be passed as the badge's variant.
 */
const IMPACT_BADGES = { critical: 'error', serious: 'error', moderate: 'warning', minor: 'neutral' } as const;

/**
 * Sums up the check, then lists the failing stories with their violations, the gravest first.
 * Stories without violations appear only in the counts. Sorting makes a copy, because the results
 * belong to the bridge's state and mustn't be reordered in place.
 */
function Results(props: ResultsProps) {
  const { results, bridge } = props;
  // Called here once rather than in each violation, so that all of them share one timer and a
  // click in one card cancels a mark still pending from another.
  const show = useElementMarker(bridge);
  const failing = results.filter(({ violations }) => violations.length > 0);
  const sum = (count: (one: CanvasA11yStoryResult) => number) => results.reduce((all, one) => all + count(one), 0);
  const isOld = useStore(bridge.state, isCheckOld);
  const violations = countViolations(results);
  const undecided = sum((one) => one.incompleteCount);
  const stories = counted(results.length, 'story', 'stories');
  const found = counted(violations, 'violation');
  // Being old outweighs the rest: after a change neither a pass nor a failure is certain any more.
  // The count of violations is still shown, with a note that it dates from before the change.
  const verdict = isOld ? 'old' : violations > 0 ? 'failing' : 'passed';
  return (
    <div className="canvas-panel__content">
      <div className="canvas-a11y__summary" role="status">
        <p className={`canvas-a11y__verdict canvas-a11y__verdict--${verdict}`}>
          <Icon icon={VERDICT_ICONS[verdict]} size="small" />
          {violations > 0 ? `${found} in ${failing.length} of ${stories}` : `No violations in ${stories}`}
          {isOld && ' before the last change'}
        </p>
        <p className="canvas-a11y__counts">
          {`${stories} checked · ${found} · ${sum((one) => one.passCount)} passed · ${undecided} undecided`}
        </p>
      </div>
      {undecided > 0 && (
        <p className="canvas-panel__hint">
          {`${counted(undecided, 'check')} couldn’t be decided automatically — usually colour contrast, which axe measures only while the window is on screen. Re-run with Corvalen in front for a verdict.`}
        </p>
      )}
      {failing.map(({ storyId, storyName, violations }) => (
        <section key={storyId} className="canvas-a11y__story" aria-labelledby={`canvas-a11y-${storyId}`}>
          <Heading id={`canvas-a11y-${storyId}`} level="h3" size="subsection" className="canvas-panel__heading">
            {storyName}
          </Heading>
          {violations
            .toSorted((one, other) => IMPACTS[one.impact ?? 'minor'] - IMPACTS[other.impact ?? 'minor'])
            .map((violation) => (
              <Violation
                {...props}
                key={violation.id}
                violation={violation}
                onShow={(target) => show(storyId, target)}
              />
            ))}
        </section>
      ))}
      <div className="canvas-panel__foot">
        <Actions {...props} isAgain={!isOld} />
      </div>
    </div>
  );
}

interface ViolationProps extends ResultsProps {
  violation: CanvasA11yViolation;
  onShow: (target: string) => void;
}

/**
 * One broken rule with the elements that break it. Clicking an element outlines it in the canvas,
 * and the outline goes when its button loses focus. The fix is asked for the rule as a whole, with
 * all results at hand, not for a single element.
 */
function Violation({ bridge, results, violation, onShow }: ViolationProps) {
  const isAgentRunning = useAgentRunning();
  const { id, impact, help, helpUrl, nodes } = violation;
  // Reads the stories at the time of the click, so the card needn't subscribe to the bridge's
  // state for them.
  const fix = () =>
    requestChange(
      a11yFixPrompt(violation, results, bridge.state.get().stories ?? []),
      `Fix this accessibility problem: ${help}.`,
    );
  return (
    <div className="canvas-panel__card">
      <div className="canvas-a11y__rule">
        <Badge size="xx-small" variant={IMPACT_BADGES[impact ?? 'minor']}>
          {impact ?? 'minor'}
        </Badge>
        <span className="canvas-a11y__help">{help}</span>
        <IconButton icon={ExternalLink} label={`About ${id}`} href={helpUrl} target="_blank" rel="noreferrer" />
      </div>
      <ul className="canvas-a11y__nodes">
        {nodes.map(({ target }) => (
          <li key={target}>
            <button
              type="button"
              className="canvas-a11y__node"
              title="Show this element in the canvas"
              onClick={() => onShow(target)}
              onBlur={() => bridge.highlight(null)}
            >
              <code>{target}</code>
            </button>
          </li>
        ))}
      </ul>
      <Button
        className="canvas-a11y__fix"
        variant="secondary"
        size="small"
        leadingIcon={<Icon icon={Sparkle} />}
        disabled={isAgentRunning}
        title={isAgentRunning ? 'The agent is already working' : undefined}
        onClick={fix}
      >
        Fix with AI
      </Button>
    </div>
  );
}

/** A story needs that long to replace the one before. */
const STORY_CHANGE_MS = 300;

/** Outlines an element of a story once that one is on the canvas. */
function useElementMarker(bridge: CanvasBridge) {
  // A ref, since a new timer must not cause a render, and the latest one has to be within reach of
  // both the next click and the cleanup.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Without this, a pending mark would still reach the bridge after the panel has gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  return (storyId: string, target: string) => {
    const mark = () => {
      // Looks again every 300 ms while the story loads, as its element can't be outlined before it
      // is there. A story that takes 700 ms is marked at the third look, after 900.
      if (bridge.state.get().phase === 'loading') timer.current = setTimeout(mark, STORY_CHANGE_MS);
      else bridge.highlight(target);
    };
    // Drops the mark of an earlier click, which would otherwise outline its target in the story
    // opened now.
    clearTimeout(timer.current);
    bridge.openStory(storyId);
    // The first look waits as well, even if the phase isn't `loading` right after opening: the
    // canvas may still show the story before.
    timer.current = setTimeout(mark, STORY_CHANGE_MS);
  };
}

/*
 * Lists the selected story's args with a control for each, and sends what is changed to the
 * bridge. No value is kept here: an edit calls `setArg` or `clearArg`, and the controls read the
 * outcome back from `args` in the bridge's state, laid over the story's own values. A story whose
 * args aren't live gets an explanation instead of controls, with ways to reach an adjustable one.
 * Undo and reset work through the same bridge, so they cover plain args and slots alike.
 */
import './canvas-controls.css';
import { Sparkle } from 'lucide-react';
import { type CanvasStoryEntry, slotArg, slotChoiceOf } from '../../../../common/canvas/protocol.ts';
import { counted } from '../../../../common/text/counted.ts';
import { requestChange } from '../../../agent/request-change.ts';
import { useAgentRunning } from '../../../agent/run.ts';
import { Button, Icon } from '../../../kit/kit.ts';
import { useStore } from '../../../store/store.ts';
import { selectedStory } from '../../frame/bridge-state.ts';
import type { CanvasBridge } from '../../frame/canvas-bridge.ts';
import type { Args } from '../../frame/undo-steps.ts';
import { makeAdjustablePrompt } from '../../requests/story-requests.ts';
import { ArgControl } from './arg-control.tsx';
import { ArgRevertButton } from './revert-button.tsx';
import { SlotControl } from './slot-control.tsx';

interface CanvasControlsProps {
  bridge: CanvasBridge;
  componentStories: CanvasStoryEntry[];
}

/** The args of the story on the canvas. What is changed here shows there and nowhere else. */
export function CanvasControls(props: CanvasControlsProps) {
  // Read from the bridge's state rather than passed in, so that selecting another story renders
  // the panel anew. The two checks below depend on their order: `argsLive` can only be read once
  // there is a story.
  const story = useStore(props.bridge.state, selectedStory);
  if (!story) return <p className="canvas-panel__hint">No story selected.</p>;
  if (!story.argsLive) return <Showcase {...props} story={story} />;
  // The key mounts a fresh list for each story. Rows are keyed by arg name alone, so two stories
  // that both have a `label` would otherwise share one input, along with its focus and half-typed
  // text.
  return <ArgList key={story.id} {...props} story={story} />;
}

function ArgList({ bridge, story }: Pick<CanvasControlsProps, 'bridge'> & { story: CanvasStoryEntry }) {
  // Holds the changed args by name, not the full set. The status at the foot counts its keys, so
  // an arg counts as changed by being in here, whatever its value is.
  const changed = useStore(bridge.state, (now) => now.args);
  const components = useStore(bridge.state, (now) => now.components);
  const names = argNames(story);
  return (
    <div className="canvas-panel__content">
      {names.length === 0 && <p className="canvas-panel__hint">This story declares no args.</p>}
      <div className="canvas-controls__args">
        {names.map((name) => {
          // A slot takes precedence over a plain control, even if the name also has an arg type.
          // The choice is stored as an ordinary arg: `slotArg` wraps it on the way in and
          // `slotChoiceOf` reads it back. A null choice clears the arg instead of storing null.
          const slot = story.slots[name];
          if (!slot) return <ArgRow key={name} bridge={bridge} story={story} name={name} changed={changed} />;
          return (
            <SlotControl
              key={name}
              name={name}
              slot={slot}
              override={slotChoiceOf(changed[name])}
              components={components}
              onChoose={(choice) => (choice ? bridge.setArg(name, slotArg(choice)) : bridge.clearArg(name))}
            />
          );
        })}
      </div>
      {story.unsupportedArgs.length > 0 && (
        <p className="canvas-panel__hint">
          {`Not editable here (they hold functions or other markup): ${story.unsupportedArgs.join(', ')}.`}
        </p>
      )}
      <Changes bridge={bridge} count={Object.keys(changed).length} />
    </div>
  );
}

interface ArgRowProps {
  bridge: CanvasBridge;
  story: CanvasStoryEntry;
  name: string;
  changed: Args;
}

function ArgRow({ bridge, story, name, changed }: ArgRowProps) {
  const argType = story.argTypes[name];
  const initial = story.args[name];
  // Tested by key, since undefined is a valid change: emptying a number field sends undefined.
  // With a story value of 5, comparing with undefined or using `??` would bring the 5 back into
  // the field just emptied.
  const isChanged = name in changed;
  return (
    <div className={`arg-row ${isChanged ? 'arg-row--changed' : ''}`.trim()}>
      <ArgControl
        id={`canvas-arg-${name}`}
        name={name}
        argType={argType}
        initial={initial}
        value={isChanged ? changed[name] : initial}
        onChange={(value) => bridge.setArg(name, value)}
      />
      {isChanged && <ArgRevertButton name={name} onRevert={() => bridge.clearArg(name)} />}
      {argType?.description && <p className="arg-row__description">{argType.description}</p>}
    </div>
  );
}

/**
 * Joins the names from all three sources, each once and where it first turned up. With args
 * `label, size`, arg types `size, tone`, slots `icon` and `tone` unsupported, this gives `label,
 * size, icon`. An arg known only by its type thus still gets a row, with an undefined initial
 * value.
 */
function argNames({ args, argTypes, slots, unsupportedArgs }: CanvasStoryEntry): string[] {
  const names = new Set([args, argTypes, slots].flatMap(Object.keys));
  return [...names].filter((name) => !unsupportedArgs.includes(name));
}

/** Its “Undo” leaves alone what was changed in files meanwhile, which the keys take back, too. */
function Changes({ bridge, count }: Pick<CanvasControlsProps, 'bridge'> & { count: number }) {
  // Asked separately from `count`, as there may be steps to undo while no arg is changed any more.
  // Each button is disabled on its own condition, and the row goes only when neither applies.
  // `undo` and `resetArgs` are handed to the buttons detached, so they must work without `this`.
  const hasUndo = useStore(bridge.state, (now) => now.undoSteps.length > 0);
  return (
    <div className="canvas-panel__foot">
      <p
        className={`canvas-controls__status ${count > 0 ? 'canvas-controls__status--changed' : ''}`.trim()}
        role="status"
      >
        {count > 0
          ? `${counted(count, 'change')}, preview only. The component and its stories are unchanged.`
          : 'Changes here only affect the preview.'}
      </p>
      {(hasUndo || count > 0) && (
        <div className="canvas-panel__actions">
          <Button
            variant="secondary"
            size="small"
            disabled={!hasUndo}
            title="Undo the last change made here"
            onClick={bridge.undo}
          >
            Undo
          </Button>
          <Button variant="secondary" size="small" disabled={count === 0} onClick={bridge.resetArgs}>
            Reset all
          </Button>
        </div>
      )}
    </div>
  );
}

/** A story that would not follow any control. */
function Showcase({ bridge, componentStories, story }: CanvasControlsProps & { story: CanvasStoryEntry }) {
  const isAgentRunning = useAgentRunning();
  // The first live story in the order of the list. If the component has none, the button to open
  // one is left out and only the request to the agent remains.
  const adjustable = componentStories.find(({ argsLive }) => argsLive);
  return (
    <div className="canvas-panel__content">
      <p className="canvas-panel__hint">
        <strong>{story.name}</strong> is a showcase with a fixed layout, so you can't adjust it here. Open an adjustable
        story to change props and content, or ask the AI to make this one adjustable.
      </p>
      <div className="canvas-panel__actions">
        {adjustable && (
          <Button variant="secondary" size="small" onClick={() => bridge.openStory(adjustable.id)}>
            {`Open ${adjustable.name} to adjust`}
          </Button>
        )}
        <Button
          size="small"
          leadingIcon={<Icon icon={Sparkle} />}
          disabled={isAgentRunning}
          title={isAgentRunning ? 'The agent is already working' : undefined}
          onClick={() => requestChange(makeAdjustablePrompt(story), `Make “${story.name}” adjustable.`)}
        >
          Make it adjustable with AI
        </Button>
      </div>
    </div>
  );
}

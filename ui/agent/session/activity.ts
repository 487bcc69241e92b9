import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import { NOTICE_NAME } from '../loop/course.ts';
import { doingLabel } from '../tools/catalogue.ts';
import { type Activity, THINKING } from './session-state.ts';

/** Follows a run by its events, and answers what each changes of what the agent is said to do. */
export function createActivity(now: () => number = Date.now) {
  /** The calls that the model has begun and that have no result yet, in their order. */
  const open = new Map<string, string>();
  const goingOn = (activityLabel: string): Activity => ({ activityLabel, hindrance: null, retryAt: null });
  const firstOpen = () => {
    const [name] = open.values();
    return goingOn(name === undefined ? THINKING : doingLabel(name));
  };
  return (event: AgentEvent): Partial<Activity> => {
    switch (event.type) {
      case 'text_delta':
        return goingOn('Writing to you…');
      case 'tool_use_start':
        open.set(event.id, event.name);
        // The model writes its input now, which may be a whole component.
        return goingOn(doingLabel(event.name));
      case 'usage':
      case 'usage_unavailable':
        return open.size > 0 ? firstOpen() : {};
      case 'tool_result':
        if (event.name === NOTICE_NAME) return {};
        open.delete(event.id);
        return firstOpen();
      case 'asked_again':
        open.clear();
        return goingOn(THINKING);
      case 'rate_limit':
      case 'retry':
        // The answer comes once more, from its beginning.
        open.clear();
        return {
          activityLabel: 'Waiting to try again…',
          hindrance: event.message,
          retryAt: now() + event.retryAfterSeconds * 1000,
        };
      case 'error':
        return { hindrance: null, retryAt: null };
      default:
        return {};
    }
  };
}

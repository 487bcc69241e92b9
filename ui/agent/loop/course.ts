/** Keeps a long run on course: a word to the model when it goes in circles. */
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ToolResultBlock, ToolUseBlock } from '../../../common/agent/model-messages.ts';
import { EDIT_TOOLS, editTarget, VERIFICATION_TOOLS } from '../tools/catalogue.ts';
import { textBlock } from '../tools/tool.ts';

const EDIT_STREAK_THRESHOLD = 3;
const FAILURE_STREAK_THRESHOLD = 3;

/** The name under which the events of a run tell of a notice. */
export const NOTICE_NAME = '__agent_loop_notice';

/** Edits of one thing, one after another, with no look at what came of them. */
interface EditStreak {
  count: number;
  /** Null for an edit that doesn't say what it edits, and before the first. */
  target: string | null;
  isNoticed: boolean;
}

/** Failed calls of one tool, one after another. */
interface FailureStreak {
  tool: string | null;
  count: number;
  /** The count at the last notice. */
  noticedAt: number;
}

const NO_EDITS: EditStreak = { count: 0, target: null, isNoticed: false };

/** For one run. */
export function createCourse(onEvent: (event: AgentEvent) => void) {
  let edits = NO_EDITS;
  let failures: FailureStreak = { tool: null, count: 0, noticedAt: 0 };
  const tell = (notice: string, { tool_use_id: id }: ToolResultBlock) => {
    onEvent({ type: 'tool_result', id, name: NOTICE_NAME, result: notice, is_error: false });
    return [textBlock(notice)];
  };

  return {
    /** The results of a turn with what the model has to be told beside them. */
    check(
      calls: readonly ToolUseBlock[],
      results: readonly ToolResultBlock[],
      more: readonly string[] = [],
    ): ToolResultBlock[] {
      const noticed = [...results];
      edits = followEdits(edits, calls);
      const [first] = noticed;
      if (first && edits.target !== null && !edits.isNoticed && edits.count >= EDIT_STREAK_THRESHOLD) {
        edits = { ...edits, isNoticed: true };
        const notice = tell(repeatedEditNotice(edits.count, edits.target as string), first);
        noticed[0] = { ...first, content: [...notice, ...blocksOf(first)] };
      }
      failures = followFailures(failures, calls, results);
      const atEnd = [...more];
      if (failures.tool !== null && failures.count - failures.noticedAt >= FAILURE_STREAK_THRESHOLD) {
        failures = { ...failures, noticedAt: failures.count };
        atEnd.push(repeatedFailureNotice(failures.tool as string, failures.count));
      }
      const last = noticed.at(-1);
      if (last && atEnd.length > 0) {
        const content = [...blocksOf(last), ...atEnd.flatMap((notice) => tell(notice, last))];
        noticed[noticed.length - 1] = { ...last, content };
      }
      return noticed;
    },
  };
}

/** A turn that looks at what came of the edits starts over, also when it goes on editing. */
function followEdits(streak: EditStreak, calls: readonly ToolUseBlock[]): EditStreak {
  if (calls.some(({ name }) => VERIFICATION_TOOLS.has(name))) return NO_EDITS;
  let { count, target, isNoticed } = streak;
  for (const { name, input } of calls.filter((call) => EDIT_TOOLS.has(call.name))) {
    const edited = editTarget(name, input);
    if (edited !== null && edited === target) count += 1;
    else [count, target, isNoticed] = [1, edited, false];
  }
  return { count, target, isNoticed };
}

function followFailures(
  streak: FailureStreak,
  calls: readonly ToolUseBlock[],
  results: readonly ToolResultBlock[],
): FailureStreak {
  let { tool, count, noticedAt } = streak;
  for (const [index, { name }] of calls.entries()) {
    if (!results[index]?.is_error) [tool, count, noticedAt] = [null, 0, 0];
    else if (name === tool) count += 1;
    else [tool, count, noticedAt] = [name, 1, 0];
  }
  return { tool, count, noticedAt };
}

function blocksOf({ content }: ToolResultBlock): Exclude<ToolResultBlock['content'], string> {
  if (typeof content !== 'string') return content;
  return content ? [textBlock(content)] : [];
}

function repeatedEditNotice(count: number, target: string): string {
  return `Heuristic notice: ${count} consecutive edits to ${target} without a verification call. Before you continue, call query_dom to confirm that your selectors match elements of the rendered DOM, or screenshot_component to confirm that the visible behaviour changed. If the user keeps reporting the same symptom, your picture of the DOM is probably wrong: look at the rendered class lists instead of raising CSS specificity. If you have already verified and are confident of the next edit, ignore this notice.`;
}

function repeatedFailureNotice(tool: string, count: number): string {
  return `Heuristic notice: ${count} consecutive ${tool} calls have failed. Stop retrying variations of the same call: guessing at inputs such as nearby ids, other paths or similar URLs rarely works and costs the user time. Tell the user what you were trying to do and quote the exact error. Then either ask the user for the missing information (an exact URL, node id or file path), or continue another way with what you already have.`;
}

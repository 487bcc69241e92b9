/** What the conversation says of a run whose model ended it without a word. */
import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import { NOTICE_NAME } from '../loop/course.ts';

const PHRASES: readonly (readonly [tool: string, phrase: string])[] = [
  ['write_component', 'updated the component'],
  ['write_recipe', 'updated the recipe'],
  ['update_spec', 'updated the spec'],
  ['validate_css', 'validated CSS'],
  ['check_accessibility', 'ran accessibility checks'],
  ['write_token', 'updated tokens'],
  ['delete_token', 'removed tokens'],
];

/** Empty when nothing went well. */
export function summarizeToolResults(events: readonly AgentEvent[]): string {
  const results = events.filter(
    (event): event is ToolResultEvent => event.type === 'tool_result' && !event.is_error && event.name !== NOTICE_NAME,
  );
  const phrases = PHRASES.filter(([tool]) => results.some(({ name }) => name === tool)).map(([, phrase]) => phrase);
  return phrases.length > 0 ? `Done — ${phrases.join(', ')}.` : (results.at(-1)?.result ?? '');
}

/** Without it, a request that the model passed over in silence looks as if nobody had received it. */
export function tellOfSilence(events: readonly AgentEvent[]): string {
  if (events.some(({ type }) => type === 'tool_result')) return '';
  return 'The model ended without a word. Ask again, or choose another model in Settings.';
}

export function buildCompletionMessage({ artifactKind, componentName, component, spec }: Artifact): string {
  const created = [
    `${componentName}.tsx`,
    component?.css && `${componentName}.css`,
    component?.stories && 'Storybook stories',
    spec && (artifactKind === 'recipe' ? 'Recipe spec' : 'Component spec'),
  ];
  return [
    `Built ${artifactKind} **${componentName}**.`,
    '',
    `Created ${created.filter(Boolean).join(', ')}.`,
    'You can preview it now, or tell me what to adjust.',
  ].join('\n');
}

/*
 * Shows YAML text as one block in which each line is an element of its own, so that a line with a
 * problem can be marked and carry the message as its title. The highlighted lines are kept until
 * the text changes; problems are matched to them at each render.
 */
import './spec-yaml-view.css';
import { type CSSProperties, useMemo } from 'react';
import type { YamlProblem } from '../../../common/text/yaml-validation.ts';
import { Each } from './spec-parts.tsx';
import { highlightYamlLines } from './yaml-lines.ts';

export interface SpecYamlViewProps {
  text: string;
  /** Their lines are marked. */
  problems?: readonly YamlProblem[];
}

export function SpecYamlView({ text, problems = [] }: SpecYamlViewProps) {
  const lines = useMemo(() => highlightYamlLines(text), [text]);
  return (
    <pre className="spec-yaml">
      <Each of={lines}>
        {({ html, indent }, position) => {
          // A quote that is never closed is missed behind the last line.
          const problem = problems.find(({ line = 0 }) => Math.min(line, lines.length) === position + 1);
          return (
            <code
              className={`spec-yaml__line ${problem ? 'spec-yaml__line--problem' : ''}`.trim()}
              style={{ '--spec-yaml-indent': indent } as CSSProperties}
              title={problem?.message}
              // biome-ignore lint/security/noDangerouslySetInnerHtml: the highlighter escapes the text.
              dangerouslySetInnerHTML={{ __html: `${html}\n` }}
            />
          );
        }}
      </Each>
    </pre>
  );
}
SpecYamlView.displayName = 'SpecYamlView';

/*
 * Puts the token generator into a side panel and tells the user when the mode shown isn't the
 * default one, which is where the AI works. Both modes come from the editor's store, while the
 * agent and `onDone` are passed straight on.
 */
import './notices.css';
import { SunMoon } from 'lucide-react';
import { Badge, Icon } from '../../kit/kit.ts';
import { lazily } from '../../store/lazily.tsx';
import { useStore } from '../../store/store.ts';
import type { TokenAgent } from '../generator/token-agent.ts';
import type { TokenEditor } from '../state/token-editor.ts';
import { SidePanel } from './side-panel.tsx';

/**
 * The import sits inside a function, so loading this panel doesn't load the generator's code with
 * it.
 */
const TokenInspiration = lazily(async () => (await import('../generator/token-inspiration.tsx')).TokenInspiration);

interface GeneratorPanelProps {
  editor: TokenEditor;
  agent: TokenAgent;
  onDone: () => void;
}

export function GeneratorPanel({ editor, agent, onDone }: GeneratorPanelProps) {
  const defaultMode = useStore(editor.state, (now) => now.defaultMode);
  const shownMode = useStore(editor.state, (now) => now.activeMode);
  // An empty default mode leaves out the badge.
  return (
    <SidePanel title="AI Token Generator" badge={defaultMode && <Badge size="xx-small">{defaultMode}</Badge>}>
      {shownMode !== defaultMode && (
        <p className="token-notices__mode" role="status">
          <Icon icon={SunMoon} size="small" tone="info" />
          The AI works in the “{defaultMode}” mode, and takes you there when it begins. What “{shownMode}” overrides
          stays as it is.
        </p>
      )}
      <TokenInspiration agent={agent} onDone={onDone} />
    </SidePanel>
  );
}

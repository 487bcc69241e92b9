import { lazily } from '../../store/lazily.tsx';
import type { TokenAgent } from '../generator/token-agent.ts';
import { SidePanel } from './side-panel.tsx';

const TokenInspiration = lazily(async () => (await import('../generator/token-inspiration.tsx')).TokenInspiration);

export function GeneratorPanel({ agent, onDone }: { agent: TokenAgent; onDone: () => void }) {
  return (
    <SidePanel title="AI Token Generator">
      <TokenInspiration agent={agent} onDone={onDone} />
    </SidePanel>
  );
}

import { Sparkles } from 'lucide-react';
import { EmptyState } from '../../kit/kit.ts';
import { SidePanel } from './side-panel.tsx';

export function GeneratorPanel() {
  return (
    <SidePanel title="AI Token Generator">
      <EmptyState
        size="small"
        icon={Sparkles}
        title="Themes from a description"
        headingLevel="h3"
        description="This is where you will describe a look, add a few images and get a whole set of tokens."
      />
    </SidePanel>
  );
}

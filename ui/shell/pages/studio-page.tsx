import { PanelNote, StudioShell } from '../../studio/studio.tsx';
import { ComingPage } from './coming-page.tsx';

export function StudioPage() {
  return (
    <StudioShell
      library={<PanelNote>This is where you will find the components and recipes of your library.</PanelNote>}
      agent={<PanelNote>This is where you will tell the agent what to build, and follow how it does it.</PanelNote>}
      docBar={null}
      stage={<ComingPage id="components" />}
      taskbar={null}
    />
  );
}

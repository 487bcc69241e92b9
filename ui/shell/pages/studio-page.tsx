import './studio-page.css';
import { useStore } from '../../store/store.ts';
import { PanelNote, StudioShell } from '../../studio/studio.tsx';
import { platformJob } from '../flows/platform-job.ts';
import { PlatformJobLog } from '../pickers/platform-job-log.tsx';
import { ComingPage } from './coming-page.tsx';

export function StudioPage() {
  return (
    <StudioShell
      library={<PanelNote>This is where you will find the components and recipes of your library.</PanelNote>}
      agent={<AgentPane />}
      docBar={null}
      stage={<ComingPage id="components" />}
      taskbar={null}
    />
  );
}

function AgentPane() {
  const job = useStore(platformJob, (now) => now.job);
  return (
    <>
      <PanelNote>This is where you will tell the agent what to build, and follow how it does it.</PanelNote>
      {job && (
        <div className="app__agent-notices">
          <PlatformJobLog job={job} />
        </div>
      )}
    </>
  );
}

import { managesTokens } from '../../../common/platforms/platform-conventions.ts';
import { agentRun, isAsking } from '../../agent/run.ts';
import { cloudSync } from '../../cloud/cloud-sync.ts';
import { useStore } from '../../store/store.ts';
import { workOrders } from '../../work-orders/work-orders.ts';
import { platforms } from '../../workspace/platforms.ts';
import { project } from '../../workspace/project.ts';
import { isSignedIn, settings } from '../../workspace/settings.ts';

/** What decides which pages there are. */
export interface Situation {
  isSignedIn: boolean;
  hasTokens: boolean;
  /** The project leaves its tokens to the studio. */
  managesTokens: boolean;
  isMultiPlatform: boolean;
  hasWorkOrders: boolean;
  /** What the agent does is written down in a work order. */
  isRecording: boolean;
  /** A change of the designer's and a teammate's wait for a decision. */
  hasConflicts: boolean;
  /** The agent waits for an answer of the designer's. */
  isAgentAsking: boolean;
}

export function useSituation(): Situation {
  const conventions = useStore(platforms, (now) => now.conventions);
  return {
    isSignedIn: useStore(settings, isSignedIn),
    hasTokens: useStore(project, (now) => now.hasTokens),
    managesTokens: managesTokens(conventions),
    isMultiPlatform: useStore(platforms, (now) => now.enabled.length > 1),
    hasWorkOrders: useStore(settings, (now) => now.workOrdersEnabled),
    isRecording: useStore(workOrders, (now) => now.boundOrderId !== null),
    hasConflicts: useStore(cloudSync, (now) => now.conflicts.length > 0),
    isAgentAsking: useStore(agentRun, isAsking),
  };
}

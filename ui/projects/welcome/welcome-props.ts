import type { NodeNpmCheck } from '../../../common/account/settings.ts';
import type { PendingOpen } from '../../workspace/open-project.ts';
import type { WelcomePhase } from '../../workspace/welcome-visit.ts';

export interface WelcomeScreenProps {
  /** Null until the check has answered. */
  nodeNpmStatus: NodeNpmCheck | null;
  cloudProjectsEnabled?: boolean;
  corvalenSignedIn?: boolean;
  corvalenAccountLabel?: string | null;
  /** Called after a sign-in was stored, for the caller to read the settings again. */
  onCorvalenSignedIn: () => unknown;
  onTeamSwitched: () => unknown;
  initialPhase?: WelcomePhase;
  /** A folder that was chosen elsewhere and needs an answer first. */
  pendingOpen?: PendingOpen | null;
  /** Given where there is a project to go back to. */
  onClose?: (() => void) | undefined;
}

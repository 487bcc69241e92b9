/** The checks of what is in hand, which the studio can run without the agent. */
import { ACCESSIBILITY_AUDIT_ID } from '../../../common/checks/platform-audits.ts';
import { readComponent } from '../../bridge/components.ts';
import { artifact } from '../../workspace/artifact.ts';
import { checksOf } from '../prompts/platform-profile.ts';
import { noteCheck } from '../run.ts';
import { platformProfile } from '../session/studio-options.ts';
import { executeTool } from '../tools/execute-tool.ts';
import { toolsOfRun } from '../tools/run-tools.ts';

/** The tools of those that the platform has. */
export function offeredChecks(): string[] {
  // The check tools are worked out from the platform's profile at each call. Its features and yaml
  // decide which tools a run would have, and checksOf then sees only those names, so a check whose
  // tool is switched off is not offered.
  const profile = platformProfile();
  const { disabledFeatures = [], yaml = '' } = profile;
  const { tools } = toolsOfRun({ disabledFeatures, platformYaml: yaml, figmaAccounts: false, pluginTools: [] });
  const checks = checksOf({ ...profile, tools: new Set(tools.map(({ name }) => name)) });
  return [
    ...(checks.css ? ['validate_css'] : []),
    ...(checks.accessibility ? [ACCESSIBILITY_AUDIT_ID] : []),
    ...(checks.composition ? ['validate_composition'] : []),
  ];
}

/**
 * Reads the files first and then runs the tool on them, so that the noted result belongs to
 * exactly the files that are passed along with it.
 */
export async function runCheck(name: string): Promise<void> {
  const begun = Date.now();
  const { componentName } = artifact.get();
  const files = await filesInHand();
  const input = { componentName, css: files?.css ?? '', tsx: files?.tsx ?? '' };
  const { content, is_error } = await executeTool(name, input, { auditIds: new Set([ACCESSIBILITY_AUDIT_ID]) });
  // Another component may have been opened while the tool ran. Its result would then be noted
  // against the wrong one, so it is dropped.
  if (artifact.get().componentName === componentName) noteCheck(name, String(content), is_error, begun, files);
}

/** Others write them too. */
async function filesInHand() {
  const { artifactKind, componentName, component: before } = artifact.get();
  // A failed read counts as no read, and the files already in hand are used instead.
  const read = artifactKind === 'component' ? await readComponent(componentName).catch(() => null) : null;
  if (!read) return before;
  const { tsx, css, stories } = read;
  const files = { tsx, css, stories };
  // Compared by identity: if somebody has replaced the component during the read, theirs stays in
  // the store, and the files just read serve only this check.
  if (artifact.get().component === before) artifact.set({ component: files });
  return files;
}

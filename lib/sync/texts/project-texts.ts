/** The documents of a project that travel as whole texts. */
import { parse } from 'yaml';
import type { TextKind } from '../../../common/sync/branches.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { applyCloudProjectLink, projectUuid, readCloudProjectFrom } from '../../cloud/project-link.ts';
import { summarizeGuidanceForAgent } from '../../guidance/guidance-summary.ts';
import { normalizeGuidance } from '../../guidance/system-guidance.ts';
import { overlayLayers } from '../../layout/sync-documents.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { modeMediaGuard } from '../../layout/token-paths.ts';

interface ProjectText {
  /** A project can do without it. */
  isOptional?: boolean;
  /** What the cloud wants to know of a text that it gets. */
  about(projectRoot: string, text: string): Record<string, unknown>;
  /** The cloud's text as it is to stand here in place of `local`. Fails for one that nobody could read here. */
  landed(text: string, local: string | null, projectKey: string): string;
}

export const PROJECT_TEXTS: Record<TextKind, ProjectText> = {
  config: {
    about: (projectRoot, text) => ({
      token_layout: toWireLayout(resolveTokenLayout(projectRoot, fieldsOf(parse(text, { logLevel: 'error' })))),
    }),
    landed(text, local, projectKey) {
      const config = parse(text, { logLevel: 'error' });
      if (config !== null && !isRecord(config)) throw new Error('Its top level is no mapping.');
      // Every one that is written here keeps this folder's own link to its cloud project.
      const link = projectUuid(projectKey) ?? readCloudProjectFrom(local ?? '');
      return link === null ? text : applyCloudProjectLink(text, link);
    },
  },
  guidance: {
    isOptional: true,
    about: (_, text) => ({ summary: summaryForYaml(text) }),
    landed(text) {
      parse(text, { logLevel: 'error' });
      return text;
    },
  },
};

/** For the agents of whoever uses the design system. Null for a text that says nothing; it travels all the same. */
function summaryForYaml(text: string): string | null {
  try {
    const guidance: unknown = parse(text, { logLevel: 'error' });
    const hasMembers = typeof guidance === 'object' && guidance !== null;
    return hasMembers ? summarizeGuidanceForAgent(normalizeGuidance(guidance)) : null;
  } catch {
    return null;
  }
}

/** What the cloud needs to know of a project's tokens to name their documents. */
function toWireLayout(layout: TokenLayout): object {
  const { cssPrefix, defaultBrand, fixedBrands, layers, modes } = layout;
  return {
    cssPrefix,
    defaultBrand,
    ...(fixedBrands && { brands: fixedBrands }),
    layers: layers.map(({ id, shared }) => ({ id, shared })),
    ...(modes && {
      modes: {
        selector: modes.css.selector,
        mediaQuery: modes.css.mediaQuery,
        mediaGuard: modeMediaGuard(layout),
        overlays: overlayLayers(layout),
      },
    }),
  };
}

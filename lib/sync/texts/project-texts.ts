/** The two documents of a project that travel as whole texts. */
import { parse } from 'yaml';
import { SYSTEM_GUIDANCE_FILENAME } from '../../../common/project/system-guidance.ts';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { isRecord } from '../../../common/values/records.ts';
import { applyCloudProjectLink } from '../../cloud/project-link.ts';
import { summarizeGuidanceForAgent } from '../../guidance/guidance-summary.ts';
import { normalizeGuidance } from '../../guidance/system-guidance.ts';
import { CORVALEN_CONFIG_FILENAME } from '../../layout/corvalen-config.ts';
import { overlayLayers } from '../../layout/sync-documents.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { modeMediaGuard } from '../../layout/token-paths.ts';
import type { SharedText } from './shared-text.ts';

/** Every copy that is written here keeps this folder's own link to its cloud project. */
export function configText(link: string | null): SharedText {
  return {
    kind: 'config',
    file: CORVALEN_CONFIG_FILENAME,
    about: (projectRoot, text) => ({ token_layout: toWireLayout(resolveTokenLayout(projectRoot, declared(text))) }),
    landed(text) {
      const config = parse(text, { logLevel: 'error' });
      if (config !== null && !isRecord(config)) throw new Error('Its top level is no mapping.');
      return link === null ? text : applyCloudProjectLink(text, link);
    },
  };
}

export const guidanceText: SharedText = {
  kind: 'guidance',
  isOptional: true,
  file: SYSTEM_GUIDANCE_FILENAME,
  about: (_, text) => ({ summary: summaryForYaml(text) }),
  landed(text) {
    parse(text, { logLevel: 'error' });
    return text;
  },
};

function declared(text: string): Record<string, unknown> {
  const config: unknown = parse(text, { logLevel: 'error' });
  return isRecord(config) ? config : {};
}

/** For the agents of whoever uses the design system. Null for a text that says nothing; it travels all the same. */
export function summaryForYaml(text: string): string | null {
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

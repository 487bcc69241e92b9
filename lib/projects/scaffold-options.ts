import { basename } from 'node:path';
import { stringify } from 'yaml';
import { BUILTIN_PLATFORM_IDS, DEFAULT_PLATFORM_ID } from '../../common/platforms/platform-ids.ts';
import {
  type PendingInspiration,
  STARTER_COMPONENT_PACKS,
  type StarterComponentPack,
  type StarterTokenPack,
  type Styling,
} from '../../common/project/project-scaffold.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { sanitizeCssPrefix, suggestCssPrefix } from '../../common/tokens/css-prefix.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { normalizePendingInspiration } from '../guidance/inspiration-store.ts';
import { TOKEN_LAYOUT_DOCS_URL } from './project-directory.ts';

/** What a new project is made of, every choice settled. */
export interface ProjectPlan {
  platform: string;
  styling: Styling;
  starterTokens: StarterTokenPack;
  /** Names of component templates, each once. */
  starterComponents: string[];
  /** Empty for none. */
  cssPrefix: string;
  designMd: string | null;
  tokenRun: PendingInspiration | null;
}

/** Takes what is usable of the options and the usual choice for the rest. */
export function planProject(directory: string, options: unknown): ProjectPlan {
  const chosen = fieldsOf(options);
  const inspiration = fieldsOf(chosen.inspiration);
  const platform = BUILTIN_PLATFORM_IDS.find((id) => id === chosen.platform) ?? DEFAULT_PLATFORM_ID;
  const starterTokens = chosen.starterTokens === 'none' ? 'none' : 'default';
  // The component templates are React's, and their tokens refer to those of the default pack.
  const takesComponents =
    platform === 'react' && starterTokens === 'default' && Array.isArray(chosen.starterComponents);
  return {
    platform,
    styling: chosen.styling === 'scss' ? 'scss' : 'css',
    starterTokens,
    starterComponents: takesComponents ? componentsOf(chosen.starterComponents as unknown[]) : [],
    cssPrefix:
      typeof chosen.cssPrefix === 'string'
        ? sanitizeCssPrefix(chosen.cssPrefix)
        : suggestCssPrefix(basename(directory)),
    designMd: filledText(inspiration.designMd),
    tokenRun: starterTokens === 'default' ? normalizePendingInspiration(inspiration.tokenRun) : null,
  };
}

/** The text of the project's `corvalen.yml`. */
export function renderProjectConfig({ cssPrefix, platform }: ProjectPlan): string {
  return [
    '# Corvalen project configuration.',
    `# See ${TOKEN_LAYOUT_DOCS_URL}`,
    // Quotes a prefix such as "true", which would read back as something else.
    stringify({ ...(cssPrefix && { tokens: { cssPrefix } }), platforms: { default: platform } }),
  ].join('\n');
}

function componentsOf(packs: readonly unknown[]): string[] {
  const known = packs.filter(
    (pack): pack is StarterComponentPack => typeof pack === 'string' && Object.hasOwn(STARTER_COMPONENT_PACKS, pack),
  );
  return [...new Set(known.flatMap((pack) => STARTER_COMPONENT_PACKS[pack]))];
}

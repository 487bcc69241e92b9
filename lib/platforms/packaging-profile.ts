import { conventionValue, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { type BuiltinPlatformId, isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';

/** What packaging a component library needs to know of its framework. */
export interface PackagingProfile {
  framework: string;
  /** What Vite needs to build its components, as a configuration imports and calls it. */
  vitePlugin: { importLine: string; call: string } | null;
  /** Packages that the consuming application provides. */
  peers: readonly string[];
  /** The program that writes type declarations, or "none". */
  declarations: string;
  tsCompilerOptions: Readonly<Record<string, unknown>>;
  /** Importing a module already acts, as registering a custom element does. */
  sideEffectfulModules: boolean;
}

/** A script of the package's build, in the library's `scripts` folder. */
export const SVELTE_SOURCES = 'svelte-sources.mjs';

const VANILLA_PROFILE: PackagingProfile = {
  framework: 'vanilla',
  vitePlugin: null,
  peers: [],
  declarations: 'tsc',
  tsCompilerOptions: {},
  sideEffectfulModules: false,
};

export const PACKAGING_PROFILES: Record<BuiltinPlatformId, PackagingProfile> = {
  react: {
    ...VANILLA_PROFILE,
    framework: 'react',
    vitePlugin: { importLine: 'import react from "@vitejs/plugin-react";', call: 'react()' },
    peers: ['react', 'react-dom'],
    tsCompilerOptions: { jsx: 'react-jsx' },
  },
  vue: {
    ...VANILLA_PROFILE,
    framework: 'vue',
    vitePlugin: { importLine: 'import vue from "@vitejs/plugin-vue";', call: 'vue()' },
    peers: ['vue'],
    declarations: 'vue-tsc',
    tsCompilerOptions: { jsx: 'preserve' },
  },
  svelte: {
    ...VANILLA_PROFILE,
    framework: 'svelte',
    // Compiled, a component of Svelte fits neither the server nor the next version of Svelte.
    vitePlugin: {
      importLine: `import { svelteSources } from './scripts/${SVELTE_SOURCES}';`,
      call: 'svelteSources()',
    },
    peers: ['svelte'],
  },
  lit: {
    ...VANILLA_PROFILE,
    framework: 'lit',
    peers: ['lit'],
    tsCompilerOptions: { experimentalDecorators: true, useDefineForClassFields: false },
    sideEffectfulModules: true,
  },
  vanilla: VANILLA_PROFILE,
};

/** A framework without a profile of its own is packaged like plain modules. */
export function packagingProfileFor(platformId: string, conventions: PlatformConventions): PackagingProfile {
  const declared = (key: string) => conventionValue(conventions, 'distribution', key);
  const named = declared('profile') ?? conventionValue(conventions, 'framework') ?? platformId;
  const key = String(named).toLowerCase();
  const profile = profileNamed(key) ?? { ...VANILLA_PROFILE, framework: key };

  const [peers, declarations, sideEffects] = ['peers', 'declarations', 'sideEffects'].map(declared);
  return {
    ...profile,
    ...(Array.isArray(peers) && { peers: peers.filter((peer) => typeof peer === 'string') }),
    ...(typeof declarations === 'string' && declarations && { declarations }),
    ...(typeof sideEffects === 'boolean' && { sideEffectfulModules: sideEffects }),
  };
}

export function profileNamed(key: string): PackagingProfile | undefined {
  return isBuiltinPlatform(key) ? PACKAGING_PROFILES[key] : undefined;
}

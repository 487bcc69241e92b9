import { conventionValue, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { type BuiltinPlatformId, isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';

/** What packaging a component library needs to know of its framework. */
export interface PackagingProfile {
  framework: string;
  /** The framework's plugin for Vite: its package, how it is imported and how it is called. */
  vitePlugin: { package: string; importName: string; call: string } | null;
  /** Packages that the consuming application provides. */
  peers: readonly string[];
  /** The program that writes type declarations, or "none". */
  declarations: string;
  tsCompilerOptions: Readonly<Record<string, unknown>>;
  /** Importing a module already acts, as registering a custom element does. */
  sideEffectfulModules: boolean;
}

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
    vitePlugin: { package: '@vitejs/plugin-react', importName: 'react', call: 'react()' },
    peers: ['react', 'react-dom'],
    tsCompilerOptions: { jsx: 'react-jsx' },
  },
  vue: {
    ...VANILLA_PROFILE,
    framework: 'vue',
    vitePlugin: { package: '@vitejs/plugin-vue', importName: 'vue', call: 'vue()' },
    peers: ['vue'],
    declarations: 'vue-tsc',
    tsCompilerOptions: { jsx: 'preserve' },
  },
  svelte: {
    ...VANILLA_PROFILE,
    framework: 'svelte',
    vitePlugin: { package: '@sveltejs/vite-plugin-svelte', importName: '{ svelte }', call: 'svelte()' },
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

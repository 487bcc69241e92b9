/*
 * Runs `checkArguments` on operations of several families and compares the outcome with the exact
 * sentence expected. A row holds an operation, the list of arguments and the refusal, or null
 * where the call has to pass. Only the shapes run, so neither a bridge nor a server is needed.
 */
import { expect, test } from 'vitest';
import { brands } from './brands.ts';
import { components } from './components.ts';
import { diagnostics } from './diagnostics.ts';
import { type AnyOperation, checkArguments } from './operation.ts';
import { platforms } from './platforms.ts';
import { projectFiles } from './project-files.ts';
import { projectScaffold } from './project-scaffold.ts';
import { scripts } from './scripts.ts';
import { settings } from './settings.ts';
import { teams } from './teams.ts';
import { terms } from './terms.ts';
import { tokens } from './tokens.ts';

const spec = { name: 'Card', yaml: '' };
/**
 * Has `name` and `yaml` on its prototype alone. `record` reads own members through
 * `Object.hasOwn`, so `name` counts as missing although `inherited.name` gives 'Card'.
 */
const inherited = Object.create(spec);
const BRAND = 'Invalid brand name. Use lowercase alphanumeric and hyphens only.';
const PREFIX = 'Invalid custom element prefix — use lowercase letters, digits and hyphens, starting with a letter';

// An empty list is a call without an argument, so the shape gets undefined: `listDirectory` lets
// it pass, while `[null]` goes on to `record` and fails on `path`. Members are checked before the
// record itself, which is why `switchPlatform` without an argument complains about the id.
test.each<[AnyOperation, call: unknown[], refusal: string | null]>([
  [components.writeSpec, [spec], null],
  [components.writeSpec, [], '"name" has to be text.'],
  [components.writeSpec, [inherited], '"name" has to be text.'],
  [components.writeSpec, [{ ...spec, yaml: { title: 'Card' } }], '"yaml" has to be text.'],
  [settings.saveSettings, ['x'], 'The argument of saveSettings has to be a record.'],
  [settings.saveSettings, [['x']], 'The argument of saveSettings has to be a record.'],
  [projectFiles.listDirectory, [], null],
  [projectFiles.listDirectory, [null], '"path" has to be text.'],
  [projectFiles.installDependency, [{}], 'Missing or invalid packageName'],
  [projectScaffold.writeTokenConfig, [{ directory: '/', yaml: '', brands: ['a', 1] }], '"brands"[1] has to be text.'],
  [diagnostics.trackUsageEvent, ['app_opened'], null],
  [diagnostics.trackUsageEvent, [1], 'The argument of trackUsageEvent has to be text.'],
  [diagnostics.configureDiagnostics, [{ usageEnabled: true }], 'Choose which diagnostics to share.'],
  [brands.createBrand, [{ name: 'acme-2' }], null],
  [brands.createBrand, [{}], BRAND],
  [brands.createBrand, [{ name: '-acme' }], BRAND],
  [brands.createBrand, [{ name: 'acme--x' }], BRAND],
  [brands.createBrand, [{ name: '../x' }], BRAND],
  [platforms.switchPlatform, [], 'Invalid platform id'],
  [platforms.switchPlatform, [{ id: '../lit' }], 'Invalid platform id'],
  [platforms.createPlatform, [{ id: 'lit', customElementPrefix: '' }], null],
  [platforms.createPlatform, [{ id: 'lit', customElementPrefix: '1a' }], PREFIX],
  [platforms.setEnabledPlatforms, [{ ids: 'react' }], 'The active platform cannot be turned off.'],
  [teams.switchCorvalenTeam, [{ slug: ' ' }], 'No team was chosen.'],
  [terms.acceptTerms, [{ termsVersion: '' }], 'termsVersion is required'],
  [tokens.writeTokenLayer, [{ layer: 'semantic' }], '"content" has to be a record.'],
  [scripts.runScript, [], 'run-script requires `id` or `command`'],
  [scripts.runScript, [{ id: 'lint', env: { CI: 1 } }], '"env".CI has to be text.'],
])('$name takes or refuses %j', (operation, call, refusal) => {
  // Wrapped in a function, since `expect` has to make the call itself to catch what it throws.
  const check = () => checkArguments(operation, call);
  // Given an Error, `toThrow` compares the whole message; a plain string would match a part of it
  // too.
  if (refusal === null) expect(check).not.toThrow();
  else expect(check).toThrow(new Error(refusal));
});

import { expect, test } from 'vitest';
import { components } from './components.ts';
import { diagnostics } from './diagnostics.ts';
import { checkArguments } from './operation.ts';
import { projectFiles } from './project-files.ts';
import { projectScaffold } from './project-scaffold.ts';
import { scripts } from './scripts.ts';
import { settings } from './settings.ts';

const spec = { name: 'Card', yaml: '' };
const inherited = Object.create(spec);

test.each([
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
  [scripts.runScript, [], 'run-script requires `id` or `command`'],
  [scripts.runScript, [{ id: 'lint', env: { CI: 1 } }], '"env".CI has to be text.'],
])('$name takes or refuses %j', (operation, call, refusal) => {
  const check = () => checkArguments(operation, call);
  if (refusal === null) expect(check).not.toThrow();
  else expect(check).toThrow(new Error(refusal));
});

import { onTestFinished } from 'vitest';
import type { Settings } from '../../common/account/settings.ts';
import { ModelProvider, type Turn } from '../../stand-ins/model-provider.ts';
import { type RunningApplication, startForTest } from './application.ts';
import type { Project } from './project.ts';

export interface ApplicationWithModel extends RunningApplication {
  model: ModelProvider;
  /** Types a request to the agent and sends it. */
  ask(text: string): Promise<void>;
}

/** The application with a project open, and an agent whose model says what its script tells it to. */
export async function startWithModel(
  project: Project,
  script: Turn[] = [],
  settings: Settings = {},
  options: Parameters<typeof startForTest>[1] = {},
): Promise<ApplicationWithModel> {
  const model = await new ModelProvider().start();
  onTestFinished(() => model.stop());
  model.script.push(...script);
  const signedIn = {
    termsAcceptedVersion: '2.0',
    projectRoot: project.root,
    provider: 'corvalen',
    corvalenSessionToken: 'token',
    controlPlaneUrl: model.address,
    baseUrl: model.address,
  };
  const application = await startForTest({ ...signedIn, ...settings }, options);
  const ask = async (text: string) => {
    const request = application.page.getByRole('textbox', { name: /^Describe a/ });
    await request.fill(text);
    await request.press('Enter');
  };
  return { ...application, model, ask };
}

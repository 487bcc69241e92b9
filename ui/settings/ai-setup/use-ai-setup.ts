import { useEffect, useEffectEvent, useState } from 'react';
import { DEFAULT_AI_PROVIDER, isAiSetUp } from '../../../common/account/settings.ts';
import { HOSTED_DEFAULT_TIER } from '../../account/hosted-account.ts';
import { getSettings, saveSettings } from '../../bridge/settings.ts';
import { useAttempt } from '../../store/attempt.ts';
import { createTurns } from '../../store/store.ts';
import { type AiSettings, hasSession, usesOwnKey } from '../ai-provider/provider-choice.ts';
import { useAiProvider } from '../ai-provider/use-ai-provider.ts';

const NEW_INSTALLATION: AiSettings = {
  provider: 'corvalen',
  model: HOSTED_DEFAULT_TIER,
  hasChosenModel: false,
  baseUrl: '',
  hasApiKey: false,
  aiProviders: [],
  corvalenSignedIn: false,
  corvalenSessionEnded: false,
  corvalenTeamName: null,
};

/**
 * The first choice of an AI provider. Its copy of the settings is its own: the studio's would lead on as soon as it
 * knew of a key, and there is still a model to choose.
 */
export function useAiSetup(onDone: () => unknown) {
  const [settings, setSettings] = useState(NEW_INSTALLATION);
  const finishing = useAttempt();
  const [turn] = useState(createTurns);

  const readSettings = async () => {
    const read = await getSettings().catch(() => null);
    if (read) setSettings(read);
    return read;
  };
  const start = useEffectEvent(readSettings);
  useEffect(() => {
    void start();
  }, []);

  const hasOwnProvider = usesOwnKey(settings.provider);
  const initialProvider = hasOwnProvider && isAiSetUp(settings) ? settings.provider : 'corvalen';
  const form = useAiProvider(settings, readSettings, initialProvider);

  const finish = () =>
    finishing.attempt(async () => {
      await saveSettings({ aiSetupCompleted: true });
      await onDone();
    });
  return {
    settings,
    form: { ...form, error: form.error ?? finishing.error },
    isOwnKey: usesOwnKey(form.choice.provider),
    isBusy: form.isSaving || finishing.isBusy,
    canContinue: form.isReady && (form.isKeyRefused || form.choice.model.trim() !== ''),
    useOwnKey: () => {
      turn();
      form.choose(hasOwnProvider ? settings.provider : DEFAULT_AI_PROVIDER);
    },
    useHosted: () => form.choose('corvalen'),
    /** An approval that comes after the user turned to a key of their own only signs in. */
    connectHosted: async () => {
      const isNewest = turn();
      const isSignedIn = hasSession(settings) || (await form.signIn(false));
      if (isSignedIn && isNewest() && (await form.save())) await onDone();
    },
    skip: finish,
    complete: async () => {
      if (await form.save()) await finish();
    },
  };
}

import { useState } from 'react';
import { needsKey, type SettingsView } from '../../../common/account/settings.ts';
import { isKeyRefused } from '../../../common/agent/error-status.ts';
import { signInToCorvalen } from '../../account/sign-in.ts';
import { signOutOfCorvalen } from '../../bridge/account.ts';
import { getSettings, saveSettings } from '../../bridge/settings.ts';
import { useAttempt } from '../../store/attempt.ts';
import {
  type AiSettings,
  choiceOf,
  isHosted,
  isKeyForAnother,
  isReady,
  isSameChoice,
  type ProviderChoice,
  providerEntry,
  settingsFor,
  usesOwnKey,
} from './provider-choice.ts';
import { useModelList } from './use-model-list.ts';

export type AiProviderForm = ReturnType<typeof useAiProvider>;

/**
 * The choice of the AI provider on its way into the settings, and the account beside it. `refreshSettings` reads
 * the settings again after each save; what it answers comes back as `settings`.
 */
export function useAiProvider(
  settings: AiSettings,
  refreshSettings: () => Promise<SettingsView | null>,
  initialProvider: string = settings.provider,
) {
  const [edited, setEdited] = useState<ProviderChoice | null>(null);
  // The approval in the browser takes its time, while the form goes on.
  const saving = useAttempt();
  const signingIn = useAttempt();
  const [saves, setSaves] = useState(0);
  const [isSaved, setIsSaved] = useState(false);

  const choice = edited ?? choiceOf(initialProvider, settings);
  const { provider } = choice;
  const ready = isReady(provider, settings);
  const canListModels = ready && !isHosted(provider) && provider === settings.provider;
  const models = useModelList(canListModels ? `${provider} ${saves}` : null);

  const clear = () => {
    saving.clearError();
    signingIn.clearError();
    setIsSaved(false);
  };

  const takeOver = async () => {
    setSaves((count) => count + 1);
    // What was typed meanwhile stays.
    if (await refreshSettings()) setEdited((now) => (now === edited ? null : now));
  };

  return {
    choice,
    entry: providerEntry(provider, settings),
    isReady: ready,
    models,
    /** The provider has refused the key that is saved. One that can't be reached, or has no list, says nothing about it. */
    isKeyRefused: usesOwnKey(provider) && models.error !== null && isKeyRefused(models.error),
    canListModels,
    /** The chosen provider doesn't answer without one. */
    needsKey: needsKey(choice),
    /** One is saved, for the provider and the address that are chosen. */
    hasKey: settings.hasApiKey && !isKeyForAnother(choice, settings),
    /** The saved key was given for the address before, and doesn't go along to this one. */
    needsOtherKey:
      canListModels &&
      settings.hasApiKey &&
      needsKey(choice) &&
      !choice.apiKey.trim() &&
      isKeyForAnother(choice, settings),
    /** There is something to save. */
    isChanged: edited !== null && !isSameChoice(edited, choiceOf(settings.provider, settings)),
    isSaving: saving.isBusy,
    isSigningIn: signingIn.isBusy,
    error: saving.error ?? signingIn.error,
    isSaved,
    change: (part: Partial<ProviderChoice>) =>
      setEdited({ ...choice, ...part, ...(part.model !== undefined && { hasChosenModel: true }) }),
    choose: (next: string) => {
      if (next === provider) return;
      setEdited(choiceOf(next, settings));
      clear();
    },
    save: () => {
      clear();
      return saving.attempt(async () => {
        // The stored key belongs to the provider that is stored now, whatever this page read earlier.
        await saveSettings(settingsFor(choice, await getSettings()));
        await takeOver();
        setIsSaved(true);
      });
    },
    /** Left out, the sign-in moves generation to the hosted AI only for a user without a model of their own. */
    signIn: (usesHostedAi?: boolean) => {
      clear();
      return signingIn.attempt(async () => {
        const moved = await signInToCorvalen(usesHostedAi);
        if (moved.usesHostedAi) await takeOver();
        else await refreshSettings();
      });
    },
    signOut: () => {
      clear();
      return saving.attempt(async () => {
        await signOutOfCorvalen();
        await refreshSettings();
      });
    },
  };
}

/*
 * Connects the token manager to the rest of the app: the Storybook address, the first run, the
 * Figma bridge and the events after which tokens are read again. The manager hands up a handle
 * once it is ready, and refreshes go through that handle.
 */
import { useEffect, useState } from 'react';
import { followRuns } from '../../agent/run.ts';
import { extractFigmaVariables, figmaAuthStatus } from '../../bridge/figma.ts';
import { useStore } from '../../store/store.ts';
import { TokenManager, type TokenManagerHandle } from '../../tokens/tokens.tsx';
import { replacedFiles } from '../../workspace/library-files.ts';
import { knownStorybookUrl, platforms } from '../../workspace/platforms.ts';
import { firstRun } from '../flows/first-run.ts';

/**
 * Made once outside the component, so that the prop is the same object on every render.
 */
const FIGMA = { figmaAuthStatus, extractFigmaVariables };

export function TokensPage({ isShown }: { isShown: boolean }) {
  const storybook = useStore(platforms, knownStorybookUrl);
  const [handle, setHandle] = useState<TokenManagerHandle | null>(null);
  // refresh holds the handle of its own render, so the effect runs again when the handle changes.
  // Until there is one, a refresh does nothing.
  useEffect(() => {
    const refresh = () => void handle?.refresh();
    followRuns({ onTokensChanged: refresh });
    return replacedFiles.subscribe(refresh);
  }, [handle]);
  return (
    <>
      <h1 className="visually-hidden">Tokens</h1>
      <TokenManager
        visible={isShown}
        storybookBaseUrl={storybook}
        firstRun={useStore(firstRun, (now) => now.inspiration)}
        onFirstRun={() => firstRun.set({ inspiration: null, stage: 'running' })}
        onFirstRunStage={(stage) => firstRun.set({ stage })}
        figma={FIGMA}
        onHandleReady={setHandle}
      />
    </>
  );
}

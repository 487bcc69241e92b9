import { useLayoutEffect } from 'react';
import { useStore } from '../../store/store.ts';
import { page, setPage } from '../../workspace/page.ts';
import { project } from '../../workspace/project.ts';
import { isSignedIn, settings } from '../../workspace/settings.ts';

/** Leads back to the studio from a page that isn't there for this project or this user. */
export function usePageGuards(): void {
  const id = useStore(page, (now) => now.id);
  const hasTokens = useStore(project, (now) => now.hasTokens);
  const signedIn = useStore(settings, isSignedIn);
  const isClosed = (id === 'tokens' && !hasTokens) || (id === 'releases' && !signedIn);
  // Before the browser paints, so that the closed page never shows.
  useLayoutEffect(() => {
    if (isClosed) setPage('components');
  }, [isClosed]);
}

/*
 * Shows at most one banner at a time, chosen from what `useUpdates` returns: a failed check comes
 * first, then a release that is ready, then the one that was installed. Each case hands its text,
 * notes and buttons to the same `Banner`, which draws them in a `TopLayer` and keeps for itself
 * whether the notes are unfolded.
 */
import './update-banner.css';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { installUpdate } from '../../bridge/updater.ts';
import { Button, Icon } from '../../kit/kit.ts';
import { Markdown, markdownToHtml } from '../../markdown/markdown.tsx';
import { mayLeave } from '../../workspace/leaving.ts';
import { TopLayer } from './top-layer.tsx';
import { useUpdates } from './use-updates.ts';

/** Tells of an update that is ready, once of the release that was installed, and of a check that failed. */
export function UpdateBanner() {
  const { ready, installed, error, dismissError, dismiss } = useUpdates();
  // Dismissing clears only the error, so a ready release that it covered shows again afterwards.
  if (error !== null) {
    return (
      <Banner key="error" text={`Update check failed: ${error}`}>
        <Button variant="secondary" size="small" onClick={dismissError}>
          Dismiss
        </Button>
      </Banner>
    );
  }
  // "Later" clears the installed release together with the ready one, so no second banner appears
  // from behind this one.
  if (ready) {
    return (
      <Banner
        key={`ready ${ready.version}`}
        text={`Corvalen ${ready.version} is ready to install.`}
        notes={ready.notes}
      >
        <Button size="small" onClick={() => void restart()}>
          Restart now
        </Button>
        <Button variant="ghost" size="small" onClick={dismiss}>
          Later
        </Button>
      </Banner>
    );
  }
  if (!installed) return null;
  return (
    <Banner key="installed" text={`Corvalen ${installed.version} is installed.`} notes={installed.notes} startsUnfolded>
      <Button variant="secondary" size="small" onClick={dismiss}>
        Got it
      </Button>
    </Banner>
  );
}

async function restart(): Promise<void> {
  // When leaving is refused nothing is installed. A rejected install is swallowed here, and the
  // banner stays because the store isn't touched.
  if (await mayLeave()) await installUpdate().catch(() => {});
}

interface BannerProps {
  text: string;
  notes?: string;
  startsUnfolded?: boolean;
  /** The buttons. */
  children: ReactNode;
}

/**
 * Without notes, or with notes that render to nothing but white space, the toggle is left out
 * altogether.
 */
function Banner({ text, notes = '', startsUnfolded = false, children }: BannerProps) {
  // The start value counts only when the banner is mounted. The different keys in `UpdateBanner`
  // therefore matter: going from `installed` to `ready 2.0.0` mounts a new banner, which starts
  // folded instead of inheriting the unfolded notes.
  const [isUnfolded, setIsUnfolded] = useState(startsUnfolded);
  return (
    <TopLayer className="update-banner">
      <div className="update-banner__row">
        <p className="update-banner__text" role="status">
          {text}
        </p>
        <div className="update-banner__actions">{children}</div>
      </div>
      {markdownToHtml(notes).trim() && (
        <>
          <button
            type="button"
            className="update-banner__toggle"
            aria-expanded={isUnfolded}
            onClick={() => setIsUnfolded(!isUnfolded)}
          >
            {isUnfolded ? 'Hide what’s new' : 'What’s new'}
            <Icon icon={isUnfolded ? ChevronUp : ChevronDown} size="small" />
          </button>
          {isUnfolded && (
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
            <section className="update-banner__notes" aria-label="What’s new" tabIndex={0}>
              <Markdown text={notes} />
            </section>
          )}
        </>
      )}
    </TopLayer>
  );
}

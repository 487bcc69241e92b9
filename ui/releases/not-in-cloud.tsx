/*
 * Renders an empty state whose one action starts publishing a preview site. Progress and error
 * come from the `previewSite` store, so the button's spinner and the alert follow a run wherever
 * it was started. Whether the active platform has its library decides both the hint under the text
 * and whether the button can be pressed.
 */
import './releases-page.css';
import { CloudUpload } from 'lucide-react';
import { Alert, Button, EmptyState } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { platforms } from '../workspace/platforms.ts';
import { project } from '../workspace/project.ts';
import { previewSite, requestPublishing } from './header/preview-site.ts';

/** In place of the page's stages, which need the cloud, all of them. */
export function NotInCloud({ projectName, disabled }: { projectName: string | null; disabled: boolean }) {
  const { stage, error } = useStore(previewSite, (now) => now);
  // True when the active platform is in the list and not initialized. An empty list, or an active
  // id that matches no entry, gives false, and the button stays usable.
  const hasNoLibrary = useStore(platforms, ({ all, active }) =>
    all.some((one) => one.id === active && !one.initialized),
  );
  const isPublishing = stage === 'publishing';
  return (
    <div className="releases-page__start">
      <EmptyState
        icon={CloudUpload}
        headingLevel="h1"
        title={`${projectName ?? 'Your design system'} is not in the cloud yet`}
        description={
          <>
            <p>
              Begin with a preview site of its components. From then on teammates can work on them with you, and you can
              publish versions.
            </p>
            <p className="releases-page__files">{hasNoLibrary ? <LibraryFirst /> : <AddedFiles />}</p>
          </>
        }
        actions={
          <Button
            loading={isPublishing}
            disabled={disabled || hasNoLibrary}
            onClick={() => requestPublishing(projectName)}
          >
            {isPublishing ? 'Publishing…' : 'Share preview site'}
          </Button>
        }
      />
      {error !== null && <Alert variant="error">{error}</Alert>}
    </div>
  );
}

const LibraryFirst = () => 'It has no component library yet. Set one up first, on the Components page.';

function AddedFiles() {
  // With tokens in the project, the part about `tokens/brands.json` drops out and the sentence
  // runs on to `.gitignore`.
  const hasTokens = useStore(project, (now) => now.hasTokens);
  return (
    <>
      This notes the project’s address in <code>corvalen.yml</code>,{' '}
      {!hasTokens && (
        <>
          its first brand in <code>tokens/brands.json</code>,{' '}
        </>
      )}
      and in <code>.gitignore</code> what stays on this computer.
    </>
  );
}

/*
 * Shows the open document as a live preview or as its spec, whichever the documents store has in
 * view. The preview is kept mounted and only hidden, while the spec is mounted anew each time it
 * is opened. Each part selects single fields from the stores, so the steps of a running agent
 * don't draw it again. Edits of a spec go out through the open-spec flows and come back through
 * the artifact store.
 */
import { useEffect, useState } from 'react';
import { DEFAULT_STORYBOOK_URL } from '../../../common/canvas/storybook-address.ts';
import { conventionText } from '../../../common/platforms/platform-conventions.ts';
import { iterate, keepUnlessDone, useAgentRunning } from '../../agent/run.ts';
import { PreviewPlaceholder } from '../../canvas/preview-placeholder.tsx';
import { useUnsavedSpec } from '../../components/spec-saving.ts';
import { useSizeScale } from '../../guidance/guidance-draft.ts';
import { lazily } from '../../store/lazily.tsx';
import { useStore } from '../../store/store.ts';
import { artifact } from '../../workspace/artifact.ts';
import { documents } from '../../workspace/documents.ts';
import { libraryFiles } from '../../workspace/library-files.ts';
import { knownStorybookUrl, platforms } from '../../workspace/platforms.ts';
import { project } from '../../workspace/project.ts';
import { EMPTY_DRAFT } from '../../workspace/request-draft.ts';
import { openOwner } from '../flows/documents.ts';
import { changeSpec, dropSpecEdits, refreshSpec, saveSpecAgain } from '../flows/open-spec.ts';

const PreviewSwitch = lazily(async () => (await import('../../canvas/preview.tsx')).PreviewSwitch);
const SpecView = lazily(async () => (await import('../../components/spec-view.tsx')).SpecView);

/** The open document: live, or its spec. */
export function Stage() {
  // With no current document the preview side is taken even if the view is 'spec', so that the
  // placeholder can show.
  const isPreview = useStore(documents, (now) => now.view === 'preview' || now.current === null);
  const isAgentRunning = useAgentRunning();
  // A run counts as not empty, although nothing may be written yet: the preview then takes the
  // place of the placeholder from the start.
  const isEmpty = useStore(artifact, (now) => !now.componentWritten) && !isAgentRunning;
  // A preview that was once there stays: loading it takes longer than a glance at the spec, and it holds notes.
  const [hasPreview, setHasPreview] = useState(false);
  // Set while rendering, at most once: nothing sets it back, so from then on the placeholder is
  // gone for as long as the stage is mounted. Opening a spec first doesn't load the preview,
  // because isPreview is false then.
  if (isPreview && !isEmpty && !hasPreview) setHasPreview(true);
  return (
    <div className="app__studio-stage">
      {hasPreview ? (
        <div className="app__preview" hidden={!isPreview}>
          <Preview isShown={isPreview} />
        </div>
      ) : (
        isPreview && <PreviewPlaceholder description="Describe it in the bar below, or pick one from the Library." />
      )}
      {!isPreview && <Spec />}
    </div>
  );
}

/**
 * isShown tells a preview that is hidden but still mounted that it is out of sight.
 */
function Preview({ isShown }: { isShown: boolean }) {
  const isRecipe = useStore(artifact, (now) => now.artifactKind === 'recipe');
  const conventions = useStore(platforms, (now) => now.conventions);
  const platformId = useStore(platforms, (now) => now.active);
  const root = useStore(project, (now) => now.root);
  const prefix = conventionText(conventions, 'storybook', 'storyPrefix') ?? 'components';
  // The key joins project and platform, so the same platform in another project counts as a
  // different one. Recipes take the prefix 'recipes' whatever the conventions say; for components
  // the project's own prefix wins over 'components'. Without a known Storybook address the default
  // one is used.
  return (
    <PreviewSwitch
      componentName={useStore(artifact, (now) => now.componentName)}
      hasComponent={useStore(artifact, (now) => now.componentWritten)}
      isShown={isShown}
      platformKey={`${root ?? ''}:${platformId}`}
      platformId={platformId}
      platformName={conventionText(conventions, 'name') ?? platformId}
      storybookBaseUrl={useStore(platforms, knownStorybookUrl) ?? DEFAULT_STORYBOOK_URL}
      storyPrefix={isRecipe ? 'recipes' : prefix}
      refreshKey={useStore(libraryFiles, (now) => now.version)}
      onOpenElsewhere={openOwner}
    />
  );
}

function Spec() {
  const name = useStore(artifact, (now) => now.componentName);
  const kind = useStore(artifact, (now) => now.artifactKind);
  // Selected on its own, not with the whole artifact: the spec is drawn again only when one of the
  // values read here changes.
  const spec = useStore(artifact, (now) => now.spec);
  const hasComponent = useStore(artifact, (now) => now.componentWritten);
  const isAgentRunning = useAgentRunning();
  const isRecipe = kind === 'recipe';
  const unsaved = useUnsavedSpec(name);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each document is read when it comes into hand.
  useEffect(() => {
    // A run may leave another artifact in hand than it began with, and knows only what it wrote itself.
    if (!isAgentRunning) void refreshSpec();
  }, [isAgentRunning, kind, name]);
  // The file may have been edited in another program, so it is read again when the window regains
  // focus. Adding and removing must name the same function, or the listener would outlive the
  // view.
  useEffect(() => {
    window.addEventListener('focus', refreshSpec);
    return () => window.removeEventListener('focus', refreshSpec);
  }, []);
  // The key gives each document a SpecView of its own: 'component:Card' and 'recipe:Card' share no
  // editing state. Recipes are read-only here, so they get no onSpecChange, no unsaved edits and
  // disabled editing. For an edit by the agent, the text is also passed as a draft to
  // keepUnlessDone, next to the run that iterate starts.
  return (
    <SpecView
      key={`${kind}:${name}`}
      spec={spec}
      hasComponent={hasComponent}
      componentName={name}
      {...(!isRecipe && { onSpecChange: (text: string, before: string) => changeSpec(name, text, before) })}
      onAiEdit={(text) => void keepUnlessDone({ ...EMPTY_DRAFT, text }, iterate(text))}
      sizeScale={useSizeScale()}
      editingDisabled={isAgentRunning || isRecipe}
      unsaved={isRecipe ? null : unsaved}
      onSaveAgain={() => saveSpecAgain(name)}
      onDropEdits={() => dropSpecEdits(name)}
    />
  );
}

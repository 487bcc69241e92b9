import { useEffect, useState } from 'react';
import { conventionText } from '../../../common/platform-conventions.ts';
import { storybookBaseUrl } from '../../../common/storybook-address.ts';
import { LivePreview, PreviewPlaceholder } from '../../canvas/canvas.tsx';
import { SpecView, useSpecSaveError } from '../../components/components.tsx';
import { useStore } from '../../store/store.ts';
import { libraryFiles } from '../../workspace/library-files.ts';
import { platforms } from '../../workspace/platforms.ts';
import { documents } from '../flows/documents.ts';
import { changeSpec, refreshSpec, reloadSpec } from '../flows/open-spec.ts';
import { askAgent, session } from '../flows/session.ts';

/** The open document: live, or its spec. */
export function Stage() {
  const isPreview = useStore(documents, (now) => now.view === 'preview' || now.current === null);
  const isEmpty = useStore(session, (now) => !now.componentWritten && !now.isRunning);
  // A preview that was once there stays: loading it takes longer than a glance at the spec.
  const [hasPreview, setHasPreview] = useState(isPreview);
  if (isPreview && !hasPreview) setHasPreview(true);
  return (
    <div className="app__studio-stage">
      {hasPreview && (
        <div className="app__preview" hidden={!isPreview}>
          {isEmpty ? (
            <PreviewPlaceholder description="Describe it in the bar below, or pick one from the Library." />
          ) : (
            <Preview />
          )}
        </div>
      )}
      {!isPreview && <Spec />}
    </div>
  );
}

function Preview() {
  const { componentName, componentWritten, artifactKind, isRunning, activityLabel } = useStore(session, (now) => now);
  const conventions = useStore(platforms, (now) => now.conventions);
  const platformId = useStore(platforms, (now) => now.active);
  const prefix = conventionText(conventions, 'storybook', 'storyPrefix') ?? 'components';
  return (
    <LivePreview
      componentName={componentName}
      hasComponent={componentWritten}
      isGenerating={isRunning}
      generatingLabel={isRunning ? (activityLabel ?? 'Agent working...') : null}
      storybookBaseUrl={storybookBaseUrl(conventions)}
      storyPrefix={artifactKind === 'recipe' ? 'recipes' : prefix}
      refreshKey={useStore(libraryFiles, (now) => now.version)}
      platformId={platformId}
      platformName={conventionText(conventions, 'name') ?? platformId}
    />
  );
}

function Spec() {
  const { componentName: name, componentWritten, artifactKind, spec, isRunning } = useStore(session, (now) => now);
  const isRecipe = artifactKind === 'recipe';
  const saveError = useSpecSaveError(name, spec);
  useEffect(() => {
    void refreshSpec();
    window.addEventListener('focus', refreshSpec);
    return () => window.removeEventListener('focus', refreshSpec);
  }, []);
  return (
    <SpecView
      key={`${artifactKind}:${name}`}
      spec={spec}
      hasComponent={componentWritten}
      componentName={name}
      {...(!isRecipe && { onSpecChange: (text: string) => changeSpec(name, text) })}
      onAiEdit={(text) => void askAgent({ mode: 'iterate', text })}
      editingDisabled={isRunning || isRecipe}
      saveError={isRecipe ? null : saveError}
      onReload={reloadSpec}
    />
  );
}

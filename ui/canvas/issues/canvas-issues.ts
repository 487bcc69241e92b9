import {
  type CanvasModuleFailure,
  type CanvasStoryEntry,
  matchComponentStories,
} from '../../../common/canvas/protocol.ts';
import {
  playRequest,
  previewFileRequest,
  renderRequest,
  storybookMainRequest,
  storyFileRequest,
  writeStoriesRequest,
} from '../requests/problem-requests.ts';

/** Something that keeps a component from the canvas. */
export interface CanvasIssue {
  id: string;
  severity: 'error' | 'warning' | 'info';
  title: string;
  message: string;
  /** Preformatted, such as the lines around a fault. */
  detail?: string | undefined;
  fixLabel?: string;
  /** What the agent is asked to do about it. */
  fixPrompt?: string;
}

export interface CanvasProblems {
  componentName: string;
  /** Why there are no stories at all. */
  indexError: string | null;
  failures: CanvasModuleFailure[];
  selected: CanvasStoryEntry | null;
  storyError: string | null;
  playError: string | null;
  /** The library is known, and the component has no stories in it. */
  missingStories: boolean;
}

/** In the order in which they are shown. */
export function canvasIssues(problems: CanvasProblems): CanvasIssue[] {
  const { componentName, indexError, failures, selected, storyError, playError, missingStories } = problems;
  const fixLabel = 'Fix me';
  const issues: CanvasIssue[] = [];
  if (indexError !== null) {
    issues.push({
      id: 'index',
      severity: 'error',
      title: 'Stories couldn’t load',
      message: indexError,
      fixLabel,
      fixPrompt: previewFileRequest(indexError),
    });
  }
  for (const failure of failures) {
    const { importPath, message, frame } = failure;
    issues.push({
      id: `module:${importPath}`,
      severity: 'warning',
      title: `${nameOf(importPath)} failed to load`,
      message,
      detail: frame,
      fixLabel,
      fixPrompt: isStorybookMain(failure) ? storybookMainRequest(failure) : storyFileRequest(failure),
    });
  }
  if (selected && storyError !== null) {
    issues.push({
      id: `render:${selected.id}`,
      severity: 'error',
      title: `“${selected.name}” failed to render`,
      message: storyError,
      fixLabel,
      fixPrompt: renderRequest(selected, storyError),
    });
  }
  if (selected && playError !== null) {
    issues.push({
      id: `play:${selected.id}`,
      severity: 'warning',
      title: `“${selected.name}” play function failed`,
      message: playError,
      fixLabel,
      fixPrompt: playRequest(selected, playError),
    });
  }
  if (missingStories && componentName && indexError === null && !hasFailedFile(failures, componentName)) {
    issues.push({
      id: `missing:${componentName}`,
      severity: 'info',
      title: `No stories for ${componentName} yet`,
      message: 'The canvas renders a component through its stories.',
      fixLabel: 'Write stories',
      fixPrompt: writeStoriesRequest(componentName),
    });
  }
  return issues;
}

/** Where every component's file has the same name, its folder tells them apart. */
function nameOf(importPath: string): string {
  const [name = '', ...folders] = importPath.split('/').reverse();
  const folder = folders.find((one) => one !== 'stories');
  return /^(index|main)\./.test(name) && folder ? `${folder}/${name}` : name;
}

/** It says where the stories are, so without it nobody knows which there are. */
const isStorybookMain = ({ importPath }: CanvasModuleFailure) => /(^|\/)\.storybook\/main\.\w+$/.test(importPath);

/** The component may have stories, which can't be read now. */
function hasFailedFile(failures: CanvasModuleFailure[], componentName: string): boolean {
  if (failures.some(isStorybookMain)) return true;
  const files = failures.map(({ importPath }) => ({ importPath, componentName: '' }));
  return matchComponentStories(files, componentName).length > 0;
}

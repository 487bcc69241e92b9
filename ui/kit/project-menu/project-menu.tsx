/*
 * Renders a button with the current project's name that opens a floating panel holding the current
 * path, the recent projects and three commands. `ProjectMenu` owns the open state, the search text
 * and whether the search field is shown; `RecentProjects` only reads them and reports back. Every
 * entry goes through `choose`, which closes the menu before it calls the host. Escape and blur are
 * heard at the root, while the focus and window handling sit in `Panel`, which exists only while
 * the menu is open.
 */
import './project-menu.css';
import { ChevronDown, Cloud, FolderOpen, FolderPlus, Search } from 'lucide-react';
import { type ComponentProps, type RefObject, useId, useRef, useState } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { useDismissal, useFocusReturn, useInWindow } from '../foundation/dropdown.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';
import { TextInput } from '../text-input/text-input.tsx';
import { matchingProjects, type ProjectMenuProject } from './matching-projects.ts';
import { ProjectIcon, ProjectMenuItem, type ProjectMenuItemProps } from './project-menu-item.tsx';

export type { ProjectMenuProject };

export interface ProjectMenuProps extends ComponentProps<'div'> {
  currentProject: { name: string; path: string };
  recentProjects: ProjectMenuProject[];
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** The search text over the recent projects. */
  query?: string;
  defaultQuery?: string;
  onQueryChange?: (query: string) => void;
  /**
   * Gets the very record from `recentProjects`, after `onOpenChange(false)`.
   */
  onProjectSelect?: (project: ProjectMenuProject) => void;
  onOpenProject?: () => void;
  onNewProject?: () => void;
  onOpenCloudProjects?: () => void;
  size?: 'sm' | 'md' | 'lg';
  /** On, unless told otherwise. */
  inverted?: boolean;
  placement?: 'bottom-start' | 'bottom-end';
}

export function ProjectMenu({
  currentProject,
  recentProjects,
  open,
  defaultOpen = false,
  onOpenChange,
  query,
  defaultQuery = '',
  onQueryChange,
  onProjectSelect,
  onOpenProject,
  onNewProject,
  onOpenCloudProjects,
  size = 'md',
  inverted = true,
  placement = 'bottom-start',
  className,
  onKeyDown,
  onBlur,
  ref,
  ...rest
}: ProjectMenuProps) {
  const panelId = useId();
  // The root element is needed here for dismissal and may be wanted by the caller through `ref`,
  // so one setter serves both.
  const [root, setRoot] = useSharedRef(ref);
  const trigger = useRef<HTMLButtonElement>(null);
  const [shown, show] = useControlled(open, defaultOpen, onOpenChange);
  // Held above the panel, so the text doesn't depend on the panel staying mounted, and choosing an
  // entry doesn't clear it.
  const [search, setSearch] = useControlled(query, defaultQuery, onQueryChange);
  // The search text is looked at only on the first render: text present then shows the field at
  // once, but text arriving later through `query` doesn't open it. Nothing sets this back to
  // false, so a field once shown is there again when the menu is reopened.
  const [searching, setSearching] = useState(search !== '');
  // Both handlers sit on the root, where React's key and blur events arrive from the trigger and
  // from everything in the panel. The caller's `onKeyDown` and `onBlur` are taken out of `rest`
  // and chained with them, as the later props would otherwise replace them.
  const { closeOnEscape, closeWhenLeft } = useDismissal(root, trigger, shown, () => show(false));

  // Closes first and acts second, so the host's action runs after the request to close: choosing
  // Kids reports `false` to `onOpenChange`, then the project to `onProjectSelect`. Without a
  // handler the entry merely closes the menu.
  const choose = (action: (() => void) | undefined) => {
    show(false);
    action?.();
  };
  // Passed to all entries, so that projects and commands share one look.
  const item = { size, inverted };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape is heard for all controls inside
    <div
      {...rest}
      ref={setRoot}
      className={memberClass('project-menu', [size, placement, inverted && 'inverted', shown && 'open'], className)}
      onKeyDown={chainHandlers(onKeyDown, closeOnEscape)}
      onBlur={chainHandlers(onBlur, closeWhenLeft)}
    >
      <button
        ref={trigger}
        type="button"
        className="project-menu__trigger"
        aria-expanded={shown}
        aria-controls={panelId}
        onClick={() => show(!shown)}
      >
        <Icon icon={ProjectIcon} size="small" className="project-menu__trigger-icon" />
        <span className="project-menu__trigger-name">{currentProject.name}</span>
        <Icon icon={ChevronDown} size="small" className="project-menu__chevron" />
      </button>
      {shown && (
        <Panel id={panelId} trigger={trigger}>
          <div className="project-menu__current">
            <h3 className="project-menu__heading">Current project</h3>
            <p className="project-menu__current-path" title={currentProject.path}>
              {currentProject.path}
            </p>
          </div>
          <RecentProjects
            projects={recentProjects}
            query={search}
            onQueryChange={setSearch}
            searching={searching}
            onSearch={() => setSearching(true)}
            onChoose={(project) => choose(() => onProjectSelect?.(project))}
            item={item}
          />
          <div className="project-menu__commands">
            <ProjectMenuItem {...item} icon={FolderOpen} onClick={() => choose(onOpenProject)}>
              Open Project...
            </ProjectMenuItem>
            <ProjectMenuItem {...item} icon={FolderPlus} onClick={() => choose(onNewProject)}>
              New Project...
            </ProjectMenuItem>
            <ProjectMenuItem {...item} icon={Cloud} onClick={() => choose(onOpenCloudProjects)}>
              Cloud Projects...
            </ProjectMenuItem>
          </div>
        </Panel>
      )}
    </div>
  );
}
ProjectMenu.displayName = 'ProjectMenu';

/**
 * `trigger` is the button that opened the panel; `useFocusReturn` needs it along with the panel.
 */
interface PanelProps {
  id: string;
  trigger: RefObject<HTMLButtonElement | null>;
  children: React.ReactNode;
}

/**
 * A component of its own so that its hooks start when the panel opens and are cleaned up when it
 * closes. Moved up into `ProjectMenu`, they would run while there is no panel element.
 */
function Panel({ id, trigger, children }: PanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useFocusReturn(panel, trigger);
  useInWindow(panel);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the panel floats, it is no section of the page's text
    <div ref={panel} id={id} className="project-menu__panel" role="region" aria-label="Project menu">
      {children}
    </div>
  );
}

interface RecentProjectsProps {
  projects: ProjectMenuProject[];
  query: string;
  onQueryChange: (query: string) => void;
  /**
   * Concerns the field alone: the list is filtered by `query` whether or not the field is shown.
   */
  searching: boolean;
  onSearch: () => void;
  onChoose: (project: ProjectMenuProject) => void;
  /**
   * Size and inversion for the entries; the search field takes only the inversion and is small at
   * any size.
   */
  item: Pick<ProjectMenuItemProps, 'size' | 'inverted'>;
}

function RecentProjects({ projects, query, onQueryChange, searching, onSearch, onChoose, item }: RecentProjectsProps) {
  const id = useId();
  // The heading names the section. The field's id is given to `aria-controls` only while the field
  // is rendered, so that the button doesn't point at nothing.
  const [headingId, fieldId] = [`${id}-heading`, `${id}-search`];
  const field = useRef<HTMLInputElement>(null);
  // Derived anew on each render rather than stored, so it can't fall behind `projects` or `query`.
  // An empty result shows "No projects found." instead of the list, also when there are no recent
  // projects at all.
  const matching = matchingProjects(projects, query);
  // Only ever shows the field; pressing the button again puts the cursor back into it.
  const search = () => {
    onSearch();
    // On the first press the field isn't in the document yet, as `onSearch` has only asked for a
    // render. The frame gives React time to mount it, and `?.` covers a panel that is gone by
    // then.
    requestAnimationFrame(() => field.current?.focus());
  };
  return (
    <section className="project-menu__recent" aria-labelledby={headingId}>
      <div className="project-menu__recent-header">
        <h3 id={headingId} className="project-menu__heading">
          Recent
        </h3>
        <button
          type="button"
          className="project-menu__search-button"
          aria-label="Search recent projects"
          aria-expanded={searching}
          aria-controls={searching ? fieldId : undefined}
          onClick={search}
        >
          <Icon icon={Search} size="small" />
        </button>
      </div>
      {searching && (
        <TextInput
          ref={field}
          id={fieldId}
          type="search"
          size="small"
          inverted={item.inverted}
          className="project-menu__search"
          aria-label="Search recent projects"
          placeholder="Search recent projects"
          value={query}
          onChange={(event) => onQueryChange(event.target.value)}
        />
      )}
      {matching.length > 0 ? (
        <ul className="project-menu__list">
          {matching.map((project) => (
            <li key={project.id}>
              <ProjectMenuItem {...item} path={project.path} onClick={() => onChoose(project)}>
                {project.name}
              </ProjectMenuItem>
            </li>
          ))}
        </ul>
      ) : (
        <p className="project-menu__empty" role="status">
          No projects found.
        </p>
      )}
    </section>
  );
}

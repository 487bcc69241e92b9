/*
 * Shows dialogs, alerts, tooltips, menus and action lists with sample content and no effect
 * outside the page. Section passes the inverted flag of each Specimen to one demo component, and
 * that component owns whatever state its examples need. Control runs in a circle: the state sets
 * props such as open or selected, and the callbacks of the kit components write it back. Where two
 * examples in a demo share state, as the menus do, a change in one shows in the other.
 */
import './dialogs-and-menus.css';
import { Contrast, Grid3x3, LayoutDashboard, LogOut, MessageSquare, Ruler, Users } from 'lucide-react';
import { useState } from 'react';
import {
  ActionList,
  ActionListItem,
  Alert,
  Button,
  Checkbox,
  Icon,
  Label,
  Modal,
  ModalDialog,
  ProjectMenu,
  TextInput,
  Tooltip,
  UserMenu,
  UserMenuItem,
  UserMenuProfile,
  UserMenuSection,
} from '../../kit.ts';
import { Row, Specimen } from '../specimen.tsx';

export const title = 'Dialogs, menus and notices';
/**
 * The links in ActionLists repeat this value behind a hash, so a change here has to be made there
 * too.
 */
export const id = 'dialogs-and-menus';

export function Section() {
  return (
    <>
      <Specimen name="Modal" note="Stops the work for one decision. The caller owns whether it is open.">
        {(inverted) => <Modals inverted={inverted} />}
      </Specimen>
      <Specimen
        name="Alert"
        note="Stands where its subject stands. Only warnings and errors interrupt a screen reader."
      >
        {(inverted) => <Alerts inverted={inverted} />}
      </Specimen>
      <Specimen name="Tooltip" note="A short description. Nothing that one must read to go on.">
        {(inverted) => <Tooltips inverted={inverted} />}
      </Specimen>
      <Specimen name="UserMenu" note="Arrow keys, Home and End move; Escape returns to the trigger.">
        {(inverted) => <UserMenus inverted={inverted} />}
      </Specimen>
      <Specimen name="ProjectMenu" note="Moves between projects. Recent ones can be searched by name and path.">
        {(inverted) => <ProjectMenus inverted={inverted} />}
      </Specimen>
      <Specimen name="ActionList" note="Settings that each have one way on.">
        {(inverted) => <ActionLists inverted={inverted} />}
      </Specimen>
    </>
  );
}

/**
 * One value names the dialog that is open, so two can never be open at once; undefined means none.
 * The words are only keys: 'rename' opens the dialog that asks about deleting a brand.
 */
type Dialog = 'rename' | 'publish' | 'plan' | 'branch';

/**
 * All four dialogs hang on the one shown value. Their footer buttons, whether they confirm or
 * cancel, do no more than call close.
 */
function Modals({ inverted }: { inverted: boolean }) {
  const [shown, setShown] = useState<Dialog>();
  const close = () => setShown(undefined);
  // Any call of onOpenChange closes, whatever value it brings, because close takes no argument.
  // That is enough here, since opening goes only through the opener buttons. When the surface is
  // not inverted the attribute is undefined and React leaves it out of the page.
  const shared = { onOpenChange: close, 'data-surface': inverted ? 'inverse' : undefined };
  // A plain function called during render, not a component, so it adds no level to the React tree
  // and can use setShown and inverted directly.
  const opener = (dialog: Dialog, text: string) => (
    <Button size="small" variant="secondary" inverted={inverted} onClick={() => setShown(dialog)}>
      {text}
    </Button>
  );
  // The three Modals stay rendered and are switched by open, while the branch dialog is mounted
  // only when shown. Its text field is uncontrolled, so each opening starts again from the default
  // text instead of what was typed before. The flag is part of the field's id, giving branch-true
  // and branch-false, so that a label does not point at the field of the other surface.
  return (
    <Row>
      {opener('rename', 'Delete a brand')}
      {opener('publish', 'Publish a release')}
      {opener('plan', 'Review a plan')}
      {opener('branch', 'Name a branch')}
      <Modal
        {...shared}
        open={shown === 'rename'}
        size="small"
        title="Delete “Northwind Kids”?"
        footer={
          <>
            <Button size="small" variant="secondary" onClick={close}>
              Keep brand
            </Button>
            <Button size="small" variant="danger" onClick={close}>
              Delete brand
            </Button>
          </>
        }
      >
        <p className="dialog-copy">
          Its 48 token overrides go with it. Components that use them fall back to the base theme, in 3 platforms.
        </p>
      </Modal>
      <Modal
        {...shared}
        open={shown === 'publish'}
        title="Publish release 2.4.0"
        footer={
          <>
            <Button size="small" variant="secondary" onClick={close}>
              Cancel
            </Button>
            <Button size="small" onClick={close}>
              Publish to 3 platforms
            </Button>
          </>
        }
      >
        <div className="dialog-fields">
          <Alert variant="warning" inverted={inverted} heading="One breaking change">
            <code>Button</code> no longer takes <code>outline</code>. Projects that pin to 2.x receive it on their next
            install.
          </Alert>
          <Checkbox size="small" defaultChecked>
            Write the changelog from the approved work orders
          </Checkbox>
          <Checkbox size="small">Tell the teams that use Button</Checkbox>
        </div>
      </Modal>
      <Modal
        {...shared}
        open={shown === 'plan'}
        size="large"
        dismissible={false}
        title="Review the agent’s plan"
        footer={
          <>
            <Button size="small" variant="secondary" onClick={close}>
              Discard
            </Button>
            <Button size="small" onClick={close}>
              Approve plan
            </Button>
          </>
        }
      >
        <ActionList inverted={inverted}>
          {PLAN.map(([step, detail]) => (
            <ActionListItem key={step} description={detail} actionLabel="Edit">
              {step}
            </ActionListItem>
          ))}
        </ActionList>
      </Modal>
      {shown === 'branch' && (
        <ModalDialog
          title="Name your branch"
          width={480}
          onClose={close}
          footer={
            <Button size="small" onClick={close}>
              Create branch
            </Button>
          }
        >
          <div className="dialog-fields">
            <Label size="small" htmlFor={`branch-${inverted}`}>
              Branch name
            </Label>
            <TextInput id={`branch-${inverted}`} size="small" defaultValue="button-hover-fix" autoFocus />
          </div>
        </ModalDialog>
      )}
    </Row>
  );
}

/**
 * Pairs of a step and its detail; "as const" fixes each entry as a pair for the destructuring in
 * Modals. The step is also the React key there, so no two may read the same. Standing below its
 * use does no harm, because Modals reads it only when it renders, after the module has been
 * evaluated.
 */
const PLAN = [
  ['Read the specs of Button and Link', 'Both describe a hover state; only one names its token.'],
  ['Add color.action.hover to the semantic layer', 'It refers to coral.600 in light and coral.400 in dark mode.'],
  ['Point Button and Link at the new token', 'Replaces four hard-coded colours in two stylesheets.'],
  ['Write stories for hover and pressed', 'One story a state, in both colour modes.'],
  ['Compare 14 stories with the last release', 'Differences above 0.1 % are put before you.'],
  ['Update the guidance page “Interactive colour”', 'Adds the token to its table and one example.'],
  ['Build tokens for web, iOS and Android', 'The three outputs are committed with the change.'],
  ['Open the work order for approval', 'Ana Ferreira and Jonas Lindqvist review it.'],
] as const;

/**
 * Keeps the open state of the success alert here, and not in the alert, because PageAlert must be
 * able to bring it back. The error alert can be dismissed too, but it gets neither open nor a
 * handler, so its state is not known here and nothing here restores it.
 */
function Alerts({ inverted }: { inverted: boolean }) {
  // Dismissing the alert sets this to false, which makes the restore button appear in PageAlert;
  // pressing that sets it to true again, and the button goes away with the alert's return.
  const [exported, setExported] = useState(true);
  return (
    <>
      <Row direction="column">
        <Alert inverted={inverted}>Figma is connected. Variables are read every time you open the project.</Alert>
        <Alert variant="success" inverted={inverted} dismissible open={exported} onOpenChange={setExported}>
          Exported 214 tokens to <code>tokens/web.css</code>
        </Alert>
        <Alert variant="warning" inverted={inverted} heading="Two files changed on both sides">
          Choose which version to keep before the next sync. Until then, neither is uploaded.
        </Alert>
        <Alert
          variant="error"
          inverted={inverted}
          heading="Storybook did not start"
          action={
            <>
              <Button size="small" variant="secondary" inverted={inverted}>
                Try again
              </Button>
              <Button size="small" variant="ghost" inverted={inverted}>
                Show log
              </Button>
            </>
          }
          dismissible
        >
          Port 6006 is taken by another project. Close its preview, or let Corvalen choose a free port.
        </Alert>
      </Row>
      <PageAlert inverted={inverted} exported={exported} restore={() => setExported(true)} />
    </>
  );
}

/**
 * Has two separate concerns: its own notice at the top of the page, held in shown, and the button
 * for the alert that belongs to Alerts. For the latter it only reads exported and calls restore.
 */
function PageAlert({ inverted, exported, restore }: { inverted: boolean; exported: boolean; restore: () => void }) {
  // The setter is handed to the notice as onOpenChange, so a close reported by the notice ends up
  // here and the button can show it again. A press while it is already shown sets true once more
  // and changes nothing.
  const [shown, setShown] = useState(false);
  return (
    <Row>
      <Button size="small" variant="secondary" inverted={inverted} onClick={() => setShown(true)}>
        Show at the top of the page
      </Button>
      {!exported && (
        <Button size="small" variant="ghost" inverted={inverted} onClick={restore}>
          Bring back the dismissed one
        </Button>
      )}
      <Alert
        variant="success"
        placement="page-top"
        inverted={inverted}
        dismissible
        autoDismiss={5000}
        open={shown}
        onOpenChange={setShown}
      >
        Release 2.4.0 is published
      </Alert>
    </Row>
  );
}

/**
 * In the list of icon buttons, "as const" keeps the placements as literals such as 'top' instead
 * of any string. The buttons have no text, so the label is also their aria-label; it serves as the
 * React key as well and must stay unique. The explicit space before the tooltip in the paragraph
 * is needed because JSX drops a line break between text and an element. The last tooltip starts
 * open, so it can be seen without pointing at it.
 */
function Tooltips({ inverted }: { inverted: boolean }) {
  return (
    <>
      <Row>
        {(
          [
            ['Show the grid', 'top', Grid3x3],
            ['Measure distances', 'bottom', Ruler],
            ['Check contrast', 'right', Contrast],
          ] as const
        ).map(([label, placement, icon]) => (
          <Tooltip key={label} content={label} placement={placement}>
            <Button
              size="small"
              variant="tertiary"
              inverted={inverted}
              aria-label={label}
              leadingIcon={<Icon icon={icon} />}
            />
          </Tooltip>
        ))}
      </Row>
      <p style={{ margin: 0 }}>
        A component takes its colours from{' '}
        <Tooltip content="Named by their purpose, such as color.text.muted. They refer to raw values and change with the mode.">
          semantic tokens
        </Tooltip>
        , never from the palette.
      </p>
      <Row>
        <Tooltip defaultOpen placement="right" content="Only the next release carries the new name.">
          <Button size="small" variant="secondary" inverted={inverted}>
            Rename package
          </Button>
        </Tooltip>
      </Row>
    </>
  );
}

/**
 * Both menus show the same entries and share one team, so a choice made in either moves the mark
 * in both.
 */
function UserMenus({ inverted }: { inverted: boolean }) {
  // Has to equal one of the names listed below, otherwise no team is marked as selected.
  const [team, setTeam] = useState('Northwind Design');
  // Built once per render and placed in both menus. An element is only a description, so React
  // still mounts a separate copy for each. The items of the second section have no handler, so
  // choosing one changes nothing here.
  const entries = (
    <>
      <UserMenuProfile name="Ana Ferreira" email="ana.ferreira@northwind.example" />
      <UserMenuSection label="Team">
        {(
          [
            ['Northwind Design', 'Owner'],
            ['Northwind Labs', 'Editor'],
            ['Atelier Oslo', 'Viewer'],
          ] as const
        ).map(([name, role]) => (
          <UserMenuItem
            key={name}
            leadingIcon={Users}
            selected={name === team}
            trailingContent={role}
            onSelect={() => setTeam(name)}
          >
            {name}
          </UserMenuItem>
        ))}
      </UserMenuSection>
      <UserMenuSection>
        <UserMenuItem leadingIcon={MessageSquare}>Send feedback</UserMenuItem>
        <UserMenuItem leadingIcon={LayoutDashboard} disabled>
          Open dashboard
        </UserMenuItem>
        <UserMenuItem leadingIcon={LogOut}>Sign out</UserMenuItem>
      </UserMenuSection>
    </>
  );
  // The second menu has open set for good and no handler for changes, so nothing in this component
  // ever closes it.
  return (
    <>
      <Row label="Medium">
        <UserMenu name="Ana Ferreira" placement="bottom-start" inverted={inverted}>
          {entries}
        </UserMenu>
      </Row>
      <Row label="Small, open">
        <div className="menu-stage">
          <UserMenu name="Ana Ferreira" size="small" placement="bottom-start" inverted={inverted} open>
            {entries}
          </UserMenu>
        </div>
      </Row>
    </>
  );
}

/**
 * ProjectMenus compares these objects by identity, so they have to be handed around as they are,
 * not copied.
 */
const PROJECTS = [
  { id: 'northwind', name: 'Northwind Design System', path: '~/Projects/northwind-design-system' },
  { id: 'kids', name: 'Northwind Kids', path: '~/Projects/northwind-kids' },
  { id: 'oslo', name: 'Atelier Oslo', path: '~/Clients/atelier-oslo/design-system' },
  { id: 'charts', name: 'Chart Library', path: '~/Projects/experiments/chart-library' },
];

/**
 * One current project serves both menus; a choice in one changes the heading project and the
 * recent list of the other.
 */
function ProjectMenus({ inverted }: { inverted: boolean }) {
  // Depending on the compiler settings, an indexed read may have a type that includes undefined.
  // The assertion removes that and holds only while PROJECTS has at least one entry.
  const [current, setCurrent] = useState(PROJECTS[0] as (typeof PROJECTS)[number]);
  // The recent list is every project but the current one, in the fixed order of PROJECTS and not
  // by last use. After choosing Chart Library it holds Northwind Design System, Northwind Kids and
  // Atelier Oslo. The filter relies on setCurrent receiving an object from this list: an equal
  // copy would leave the chosen project among the recent ones.
  const shared = {
    inverted,
    currentProject: current,
    recentProjects: PROJECTS.filter((project) => project !== current),
    onProjectSelect: setCurrent,
  };
  return (
    <>
      <Row label="Small">
        <ProjectMenu {...shared} size="sm" />
      </Row>
      <Row label="Medium, open">
        <div className="menu-stage">
          <ProjectMenu {...shared} open />
        </div>
      </Row>
    </>
  );
}

/**
 * Holds no state, and its items get no handlers, so their actions change nothing in this
 * component. The first list varies description, value, label and the disabled and destructive
 * looks; the second is the small size, with items that link to this section by its hash.
 */
function ActionLists({ inverted }: { inverted: boolean }) {
  return (
    <Row direction="column">
      <ActionList inverted={inverted}>
        <ActionListItem description="Writes specs, stories and code for you to review" value="Corvalen Balanced">
          Model
        </ActionListItem>
        <ActionListItem description="Where tokens and components are built to" value="3 of 5" actionLabel="Choose">
          Platforms
        </ActionListItem>
        <ActionListItem description="Sign in to GitHub first" actionLabel="Connect" disabled>
          Repository
        </ActionListItem>
        <ActionListItem description="The folder on this computer stays" actionLabel="Remove" destructive>
          Remove from recent projects
        </ActionListItem>
      </ActionList>
      <ActionList size="sm" inverted={inverted}>
        <ActionListItem href="#dialogs-and-menus" value="12 pages" actionLabel="">
          Guidance
        </ActionListItem>
        <ActionListItem href="#dialogs-and-menus" value="2.4.0" actionLabel="">
          Latest release
        </ActionListItem>
      </ActionList>
    </Row>
  );
}

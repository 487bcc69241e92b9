/*
 * Checks that members of the kit break or shorten a word without spaces instead of growing past
 * their container. Each element in the list becomes a test of its own, mounted in a column of
 * fixed width and measured in a real browser, as only layout can show an overflow.
 */
import { Box } from 'lucide-react';
import { expect, test } from 'vitest';
import { mount } from './foundation/mount.ts';
import {
  Accordion,
  AccordionItem,
  AccordionTrigger,
  ActionList,
  ActionListItem,
  AgentCommandConfirmation,
  Alert,
  Button,
  Card,
  Checkbox,
  ComponentSelector,
  EmptyState,
  Label,
  ProjectMenu,
  PromptComposer,
  Radio,
  RadioGroup,
  SideNavigation,
  Toggle,
  ToggleButton,
  ToggleButtonGroup,
} from './kit.ts';

/**
 * Has no space or hyphen, so a line can't break in it unless the styles allow that.
 */
const WORD = 'NavigationBarWithBreadcrumbsAndSearchFieldForDesignSystemLibraries';
/**
 * The same word as name and as path, so both texts of the project are put to the test.
 */
const project = { name: WORD, path: WORD };

// The key does double duty: the test's title reads it through $key, so a member added here needs
// one that names it. Where a member has several places for text, the word goes into more than one
// of them, because each can overflow on its own.
test.for([
  <Label key="Label">{WORD}</Label>,
  <Checkbox key="Checkbox">{WORD}</Checkbox>,
  <Toggle key="Toggle">{WORD}</Toggle>,
  <RadioGroup key="RadioGroup" legend={WORD}>
    <Radio>{WORD}</Radio>
  </RadioGroup>,
  <ToggleButtonGroup key="ToggleButtonGroup">
    <ToggleButton value="a" icon={Box}>
      {WORD}
    </ToggleButton>
    <ToggleButton value="b" icon={Box}>
      {WORD}
    </ToggleButton>
  </ToggleButtonGroup>,
  <Alert key="Alert" heading={WORD} action={<Button>{WORD}</Button>} />,
  <Card key="Card" kicker={WORD}>
    {WORD}
  </Card>,
  <EmptyState key="EmptyState" title={WORD} actions={<Button>{WORD}</Button>} />,
  <Accordion key="Accordion">
    <AccordionItem value="a">
      <AccordionTrigger>{WORD}</AccordionTrigger>
    </AccordionItem>
  </Accordion>,
  <SideNavigation key="SideNavigation" sections={[{ id: 'a', label: WORD, items: [{ id: 'b', label: WORD }] }]} />,
  <ProjectMenu key="ProjectMenu" currentProject={project} recentProjects={[]} />,
  <ComponentSelector key="ComponentSelector" components={[{ id: 'a', name: WORD }]} value="a" />,
  <ActionList key="ActionList">
    <ActionListItem value={WORD}>{WORD}</ActionListItem>
  </ActionList>,
  <PromptComposer key="PromptComposer" onTools={() => {}} onVoice={() => {}} status="error" errorMessage={WORD} />,
  <AgentCommandConfirmation
    key="AgentCommandConfirmation"
    requestId="a"
    command={WORD}
    summary={WORD}
    workingDirectory={WORD}
    expectedChanges={[WORD]}
  />,
])('a long word stays inside a narrow $key', (member) => {
  const { host } = mount(<div style={{ width: 260 }}>{member}</div>);
  // The div of 260 px, not the member inside it.
  const column = host.firstElementChild as HTMLElement;
  // scrollWidth is never less than the inner width, so it is 260 when all fits and more as soon as
  // something sticks out. What a member clips or scrolls within itself doesn't count towards it.
  expect(column.scrollWidth).toBe(260);
});

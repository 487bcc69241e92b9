/*
 * Plays a designer's whole session in the studio against a model with scripted replies: pin a
 * note, get a change, review and revert it, send several notes, and ask about an inspected
 * element. Replies are pushed to model.script before the step that uses them, and asked reads back
 * what the model was sent. The steps build on each other, on the same page and the same file, so
 * their order has to stay.
 */
import { expect, test, vi } from 'vitest';
import { projectWithCanvas } from './harness/canvas-library.ts';
import { startWithModel } from './harness/scripted-model.ts';

const STYLES = 'library/src/components/Tag/Tag.css';
const FILES = {
  [STYLES]: '.tag {\n  color: red;\n}\n',
  'library/src/components/Tag/Tag.tsx': `import './Tag.css';
export const Tag = ({ children }: { children: string }) => <button type="button" className="tag">{children}</button>;
`,
  'library/src/components/Tag/Tag.stories.tsx': `import { Tag } from './Tag';
export default { title: 'Parts/Tag', component: Tag };
export const Plain = { args: { children: 'Plain tag' } };
`,
};

test('what is pinned on the canvas is fixed, reviewed and reverted, and a request says what was looked at', async () => {
  const project = await projectWithCanvas('canvas-requests', FILES);
  const { page, model } = await startWithModel(project);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const tag = page.frameLocator('[title="Component canvas"]').getByText('Plain tag');
  const color = () => tag.evaluate((element) => getComputedStyle(element).color);
  // Makes a reply in which the model calls the tool that patches the component's stylesheet, by
  // search and replace.
  const repaint = (from: string, to: string) => {
    const patch = { file: 'css', operations: [{ search: from, replace: to }] };
    return { calls: [{ name: 'patch_component', input: { name: 'Tag', patches: [patch] } }] };
  };
  /** The last message that the model got from the designer. */
  const asked = () => {
    const messages = model.questions.at(-1)?.body.messages as { role: string; content: Record<string, unknown>[] }[];
    // Looks for the last message with a text block, which passes over messages that hold nothing
    // but the results of tools.
    return messages.findLast(({ content }) => content.some(({ type }) => type === 'text'))?.content ?? [];
  };
  const pin = async (text: string) => {
    await tag.click();
    await page.getByRole('textbox', { name: 'What should change' }).waitFor();
    // Types without clicking into the box, so the box must have taken the focus by itself.
    await page.keyboard.type(text);
  };

  await page.getByRole('treeitem', { name: 'Tag', exact: true }).click();
  await tag.waitFor();
  await button('Pin feedback').click();
  // Two replies for one request: the first calls the tool, the second ends the turn once the tool
  // has answered.
  model.script.push(repaint('red', 'blue'), { text: 'It is blue.' });
  await pin('Blue');
  await page.keyboard.press('Enter');
  await button('Review 1 change').waitFor();
  await vi.waitFor(async () => expect(await color()).toBe('rgb(0, 0, 255)'));
  expect(await project.text(STYLES)).toContain('blue');
  // The keyboard waits where the next request is written.
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => document.activeElement?.id)).toBe('studio-taskbar-input'),
  );
  await button('Review 1 change').press('Enter');
  await page.getByText('+   color: blue;').waitFor();
  await button('Revert').click();
  await vi.waitFor(async () => expect(await color()).toBe('rgb(255, 0, 0)'));
  // Compares the whole file, so reverting has to restore it to the character and not just the
  // colour.
  expect(await project.text(STYLES)).toBe(FILES[STYLES]);

  // Notes go together.
  await button('Pin feedback').click();
  for (const text of ['Rounder', 'Wider']) {
    await pin(text);
    await button('Add to notes').click();
  }
  model.script.push({ text: 'Both are done.' });
  await button('Send 2 notes to the agent').click();
  await page.getByText('Both are done.').waitFor();
  // The expected array has one entry, so the message may hold just this text and no picture. Both
  // notes are on the same tag and are told apart by their numbers.
  expect(asked()).toMatchObject([{ text: expect.stringMatching(/1\. Tag [\s\S]*Rounder[\s\S]*2\. Tag [\s\S]*Wider/) }]);

  // What is typed takes along what is inspected, but for what is left out.
  await button('Inspect').click();
  // Away from the markers of its notes.
  const { width = 0, height = 0 } = (await tag.boundingBox()) ?? {};
  await tag.click({ position: { x: width - 4, y: height - 4 } });
  const bar = page.getByRole('form', { name: 'Ask the agent' });
  await bar.getByRole('textbox').focus();
  await bar.getByRole('button', { name: '.tag', exact: true }).waitFor();
  // Takes the story out of what goes along, which is why the request must not contain "- Story"
  // below.
  await bar.getByRole('button', { name: 'Story: Plain' }).click();
  model.script.push({ text: 'It is calmer.' });
  await bar.getByRole('textbox').fill('Calmer');
  await bar.getByRole('textbox').press('Enter');
  await page.getByText('It is calmer.').waitFor();
  const [image, request] = asked();
  expect(image).toMatchObject({ type: 'image', source: { media_type: 'image/png' } });
  expect(request?.text).toMatch(
    /^Calmer\n---\n.*\n- Selected element: [\s\S]*color in `\.tag`: hard-coded red[\s\S]*attached/,
  );
  expect(request?.text).not.toContain('- Story');

  // Another project loads the page anew.
  model.script.push({ text: 'I am thinking', breaks: 'silence' });
  // The scripted reply stops after its first words without ending, so this request stays open at
  // the model.
  await bar.getByRole('textbox').fill('Calmer still');
  await bar.getByRole('textbox').press('Enter');
  await page.getByText('I am thinking').waitFor();
  expect(model.open.size).toBe(1);
  // As the studio does it, which has asked already.
  await page.evaluate(() => void setTimeout(() => location.reload()));
  // The reload waits for a timeout so that evaluate can return before its page goes. The script
  // leaves the reply open, so the count falls to 0 because the page is gone.
  await vi.waitFor(() => expect(model.open.size).toBe(0));
}, 300_000);

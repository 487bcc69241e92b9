/*
 * Checks what assistive technology and the keyboard get from the entries: name, description, focus
 * order and the silence of a disabled link. All steps share one mounted list.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { ActionList, ActionListItem, Button } from '../kit.ts';

test('an entry is named by its title and described by the rest; a disabled one is out of reach', async () => {
  const onClick = vi.fn();
  const { host } = mount(
    <ActionList inverted>
      <ActionListItem description="Writes code" value={0} onClick={onClick}>
        Model
      </ActionListItem>
      <ActionListItem href="#platforms" disabled onClick={onClick}>
        Platforms
      </ActionListItem>
      <ActionListItem actionLabel="">Guidance</ActionListItem>
    </ActionList>,
  );
  mount(<Button>After</Button>);
  const model = page.getByRole('button', { name: 'Model', exact: true });
  // The value is the number 0, which has to count as content.
  await expect.element(model).toHaveAccessibleDescription('Writes code 0');
  // The pill's "Switch" is in the text, yet in neither the name nor the description.
  expect(model.element().textContent).toBe('Model Writes code0Switch');
  const guidance = page.getByRole('button', { name: 'Guidance' }).element();
  expect(guidance.hasAttribute('aria-describedby')).toBe(false);
  expect(guidance.textContent).toBe('Guidance');
  expect(host.querySelectorAll('.action-list-item--inverted')).toHaveLength(3);

  const platforms = host.querySelector('a') as HTMLElement;
  const seen = vi.fn();
  host.addEventListener('click', seen);
  await userEvent.click(platforms, { force: true });
  // The click did land and bubble up to the host, so the silent `onClick` below is not due to a
  // missed target.
  expect(seen).toHaveBeenCalledOnce();
  expect(onClick).not.toHaveBeenCalled();

  (model.element() as HTMLElement).focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(guidance);
});

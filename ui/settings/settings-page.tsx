/*
 * Draws the settings as a list of sections beside the body of the one that is chosen. The choice
 * lives in the `page` store, not in the component: a click writes the section's id there, and the
 * new value comes back through `useStore` to select the body and mark the link. Settings are read
 * again on mounting and after each change of section made through the list.
 */
import './settings-page.css';
import { type MouseEvent, useEffect, useRef } from 'react';
import { isDesktopShell } from '../bridge/shell.ts';
import { Heading, SideNavigation } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { page } from '../workspace/page.ts';
import { refreshSettings, settings } from '../workspace/settings.ts';
import { useAiProvider } from './ai-provider/use-ai-provider.ts';
import { lookAtFigma } from './sections/figma-connection.ts';
import { SETTINGS_SECTIONS } from './sections/sections.ts';

const LINK_PREFIX = '#settings-';

export function SettingsPage() {
  const chosen = useStore(page, (now) => now.settingsSection);
  // An id that matches no section falls back to the first one. `chosen` then differs from `id`, so
  // the effect below does not scroll.
  const current = SETTINGS_SECTIONS.find(({ id }) => id === chosen) ?? SETTINGS_SECTIONS[0];
  const ai = useAiProvider(
    useStore(settings, (now) => now),
    refreshSettings,
  );
  // Other windows and hands may have changed the file since the studio read it.
  useEffect(() => {
    void refreshSettings();
    void lookAtFigma();
  }, []);
  // `id` is also the key around `Body`, so a change of section mounts a fresh body and no local
  // state is carried over.
  const { id, label, description, Body } = current;
  const content = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // In a narrow window it stands below the list.
    if (chosen === id) content.current?.scrollIntoView({ block: 'start' });
  }, [chosen, id]);

  // One handler on the whole list serves its links. A click may land on an icon or text inside a
  // link, hence the search upwards; a click that leads to no section keeps its default behaviour.
  const follow = (event: MouseEvent<HTMLElement>) => {
    const address = (event.target as Element).closest('a')?.getAttribute('href');
    const section = SETTINGS_SECTIONS.find(({ id }) => address === LINK_PREFIX + id);
    if (!section) return;
    event.preventDefault();
    page.set({ settingsSection: section.id });
    // A plugin that was switched on in one section is a provider to choose in another.
    void refreshSettings();
  };

  return (
    <div className="settings-page">
      <SideNavigation
        className="settings-page__sidebar"
        aria-label="Settings sections"
        onClick={follow}
        sections={[
          {
            id: 'settings',
            label: 'Settings',
            collapsible: false,
            items: SETTINGS_SECTIONS.filter(({ needsDesktop }) => !needsDesktop || isDesktopShell()).map((section) => ({
              id: section.id,
              label: section.label,
              icon: section.icon,
              href: LINK_PREFIX + section.id,
              active: section === current,
            })),
          },
        ]}
      />
      <div className="settings-page__content" ref={content}>
        <header className="settings-page__header">
          <Heading level="h1" size="subsection">
            {label}
          </Heading>
          <p className="settings-page__subtitle">{description}</p>
        </header>
        <div className="settings-page__section" key={id}>
          <Body ai={ai} />
        </div>
      </div>
    </div>
  );
}

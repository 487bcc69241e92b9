/*
 * Finds the section modules by their path, loads them all and draws them on one page with a
 * navigation beside them. Loading happens once, while this module is evaluated, so whoever imports
 * it gets `sections` and `failures` complete. The links to single members come later: they are
 * read from the page after the sections are drawn.
 */
import '../kit.ts';
import './gallery.css';
import { type ComponentType, useEffect, useRef, useState } from 'react';
import { specimenId } from './specimen.tsx';

export interface GallerySection {
  title: string;
  id: string;
  Section: ComponentType;
}

/**
 * Vite turns this into a map from each path to a function that imports the module. Each module's
 * exports have to fit `GallerySection`.
 */
const files = import.meta.glob<GallerySection>(['./sections/*.tsx', '!**/*.test.tsx']);

/** What keeps a section from loading; the others are shown all the same. */
export const failures: string[] = [];

/**
 * A failed import becomes an empty array, which `flat` drops below. Without the `catch`, one
 * broken section would reject `Promise.all` and with it the whole module.
 */
const loading = Object.entries(files).map(([path, load]) =>
  load().catch((error) => {
    failures.push(`${path}: ${error}`);
    return [];
  }),
);

export const sections = (await Promise.all(loading)).flat().toSorted((a, b) => a.title.localeCompare(b.title));

export function Gallery() {
  const content = useRef<HTMLElement>(null);
  const members = useMembers(content);
  return (
    <div className="gallery">
      <nav className="gallery__navigation" data-surface="inverse" aria-label="Members">
        <p className="gallery__title">Control kit</p>
        {sections.map(({ id, title }) => (
          <div key={id} className="gallery__family">
            <a className="gallery__family-link" href={`#${id}`}>
              {title}
            </a>
            <ul className="gallery__members">
              {members[id]?.map((name) => (
                <li key={name}>
                  <a className="gallery__member-link" href={`#${specimenId(name)}`}>
                    {name}
                  </a>
                </li>
              ))}
            </ul>
          </div>
        ))}
      </nav>
      <main className="gallery__content" ref={content}>
        {failures.map((failure) => (
          <p key={failure} role="alert">
            {failure}
          </p>
        ))}
        {sections.map(({ id, title, Section }) => (
          <section key={id} id={id} className="gallery__section" aria-labelledby={`${id}-title`}>
            <h2 id={`${id}-title`} className="gallery__section-title">
              {title}
            </h2>
            <Section />
          </section>
        ))}
      </main>
    </div>
  );
}

/** The members of each family, read from the page: a section says what it shows only once, by showing it. */
function useMembers(content: React.RefObject<HTMLElement | null>) {
  // Empty for the first drawing, hence the `?.` where the navigation looks up a family.
  const [members, setMembers] = useState<Record<string, string[]>>({});
  useEffect(() => {
    const names = (id: string) =>
      [...(content.current?.querySelectorAll<HTMLElement>(`#${id} [data-specimen]`) ?? [])].map(
        (element) => element.dataset.specimen as string,
      );
    // Read after mounting and not again, so a specimen that a section adds later gets no link.
    setMembers(Object.fromEntries(sections.map(({ id }) => [id, names(id)])));
  }, [content]);
  return members;
}

/*
 * Draws the gallery into the page's `#gallery` element, under React's StrictMode.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { Gallery } from './gallery.tsx';

createRoot(document.getElementById('gallery') as HTMLElement).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
);

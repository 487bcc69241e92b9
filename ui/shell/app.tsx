import { Logo } from '../kit/kit.ts';

/** The studio's frame. */
export function App() {
  return (
    <main>
      <Logo />
    </main>
  );
}

import { type IframeHTMLAttributes, type Ref, useEffect, useState } from 'react';
import { forgetOtherPages } from '../bridge/canvas.ts';
import { isDesktopShell } from '../bridge/shell.ts';

/** What the project's own pages may do inside the studio. */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-downloads';

interface ProjectFrameProps extends IframeHTMLAttributes<HTMLIFrameElement> {
  ref?: Ref<HTMLIFrameElement>;
  src: string;
}

/** A page of the open project. It loads once nothing of another project's pages is left at its address. */
export function ProjectFrame({ src, ...props }: ProjectFrameProps) {
  const origin = URL.parse(src)?.origin ?? '';
  const [own, setOwn] = useState(isDesktopShell() ? null : origin);
  useEffect(() => {
    let isWanted = true;
    const show = () => {
      if (isWanted) setOwn(origin);
    };
    forgetOtherPages(origin).then(show, show);
    return () => {
      isWanted = false;
    };
  }, [origin]);
  return own === origin && <iframe title="" {...props} src={src} sandbox={SANDBOX} />;
}

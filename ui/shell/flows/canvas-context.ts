import { hold } from '../../agent/run.ts';
import { canvasContext } from '../../canvas/context.ts';
import type { AttachedImage } from '../../inspiration/attached-images.ts';

interface Request {
  text: string;
  images: AttachedImage[];
}

/**
 * The request with what the designer sees on the canvas, but for what was left out; null when it was stopped before the
 * picture was taken.
 */
export async function addCanvasContext(request: Request): Promise<Request | null> {
  const { context, leftOut } = canvasContext.get();
  if (!context) return request;
  const signal = hold();
  const { withCanvasContext } = await import('../../canvas/context-request.ts');
  const complete = await withCanvasContext(request, context, leftOut);
  return signal.aborted ? null : complete;
}

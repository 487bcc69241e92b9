import { canvasContext } from '../../canvas/context.ts';
import type { AttachedImage } from '../../inspiration/attached-images.ts';

interface Request {
  text: string;
  images: AttachedImage[];
}

/** The request with what the designer sees on the canvas, but for what was left out. */
export async function addCanvasContext(request: Request): Promise<Request> {
  const { context, leftOut } = canvasContext.get();
  if (!context) return request;
  const { withCanvasContext } = await import('../../canvas/context-request.ts');
  return withCanvasContext(request, context, leftOut);
}

/** An image as a model takes it: `data` is the base-64 text of its bytes. */
export interface ModelImage {
  media_type: string;
  data: string;
  /** What the designer was looking at, which goes along by itself. */
  isCanvas?: true;
}

/** Providers refuse a request that holds an image of any other. */
export const ACCEPTED_IMAGE_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];

/** Models scale down what is larger, so more pixels would only cost time. */
export const MAX_IMAGE_EDGE = 1568;

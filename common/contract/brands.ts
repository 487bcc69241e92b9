/*
 * Declares how brands are listed, created, switched and deleted, each over a route of its own
 * outside the desktop app.
 */
import { requireBrandName } from '../tokens/brand-names.ts';
import type { BrandList } from '../tokens/brands.ts';
import { family, operation, outside } from './operation.ts';
import { optional, record, type Shape, text } from './shapes.ts';

/**
 * The check for brand names serves as the shape itself. Only the `name` of `createBrand` goes
 * through it; `fromBrand`, switching and deleting take plain `text`, so this rule doesn't bar them
 * from naming an existing brand.
 */
const newName: Shape<string> = requireBrandName;

export const brands = family({
  listBrands: operation<BrandList>(outside.get('/api/brands', 'fixed', 'Failed to list brands')),
  createBrand: operation<{ ok: true }>(outside.post('/api/brands/create', 'error', 'Failed to create brand')).taking(
    record({ name: newName, fromBrand: optional(text) }),
  ),
  /** `buildError` tells why the stylesheets still show the brand before. */
  switchBrand: operation<{ ok: true; buildError?: string }>(
    outside.post('/api/brands/switch', 'error', 'Failed to switch brand'),
  ).taking(record({ name: text })),
  deleteBrand: operation<{ ok: true }>(outside.post('/api/brands/delete', 'error', 'Failed to delete brand')).taking(
    record({ name: text }),
  ),
});

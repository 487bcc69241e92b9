/*
 * Serves the brands contract for the open project: the list is answered as it comes, while
 * creating, switching and deleting answer through `ok`.
 */
import { brands } from '../common/contract/brands.ts';
import { createBrand, deleteBrand, listBrands, switchBrand } from '../lib/tokens/brand-operations.ts';
import { inProject, ok, serve } from './serve.ts';

export const registerBrandHandlers = () =>
  serve(brands, {
    listBrands: inProject(listBrands),
    createBrand: inProject((projectRoot, { name, fromBrand }) => ok(createBrand(projectRoot, name, fromBrand))),
    switchBrand: inProject((projectRoot, { name }) => ok(switchBrand(projectRoot, name))),
    deleteBrand: inProject((projectRoot, { name }) => ok(deleteBrand(projectRoot, name))),
  });

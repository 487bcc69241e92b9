import { brands } from '../common/contract/brands.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';
import { createBrand, deleteBrand, listBrands, switchBrand } from '../lib/tokens/brand-operations.ts';
import { serve } from './serve.ts';

export const registerBrandHandlers = () =>
  serve(brands, {
    listBrands: async () => listBrands(await getProjectRoot()),
    createBrand: async ({ name, fromBrand }) => {
      await createBrand(await getProjectRoot(), name, fromBrand);
      return { ok: true };
    },
    switchBrand: async ({ name }) => ({ ok: true, ...(await switchBrand(await getProjectRoot(), name)) }),
    deleteBrand: async ({ name }) => {
      await deleteBrand(await getProjectRoot(), name);
      return { ok: true };
    },
  });

/*
 * Turns the brand operations into client functions that pack plain arguments into the records
 * these operations take.
 */
import { brands } from '../../common/contract/brands.ts';
import { client } from './client.ts';

export const listBrands = client(brands.listBrands);
export const createBrand = client(brands.createBrand, (name: string, fromBrand?: string) => ({ name, fromBrand }));
export const switchBrand = client(brands.switchBrand, (name: string) => ({ name }));
export const deleteBrand = client(brands.deleteBrand, (name: string) => ({ name }));

import { branches } from '../../common/contract/branches.ts';
import { client } from './client.ts';

const named = (name: string) => ({ name });

export const listBranches = client(branches.listBranches);
export const createBranch = client(branches.createBranch, named);
export const switchBranch = client(branches.switchBranch, named);
export const getBranchUpdateStatus = client(branches.getBranchUpdateStatus);
export const updateBranchFromBase = client(branches.updateBranchFromBase);
export const closeBranch = client(branches.closeBranch, named);

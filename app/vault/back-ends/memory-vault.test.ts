import { makeMemoryVault } from './memory-vault';
import { testVaultContract } from './vault-contract';

testVaultContract(async () => makeMemoryVault());

import { makeMemoryVault } from './test-memory-vault';
import { testVaultContract } from './test-vault-contract';

testVaultContract(async () => makeMemoryVault());

import { everybodyReads } from './readable'

everybodyReads('customers')

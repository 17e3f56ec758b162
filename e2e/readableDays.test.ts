import { everybodyReads } from './readable'

everybodyReads('days')

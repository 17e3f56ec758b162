import { everybodyReads } from './readable'

everybodyReads('trade')

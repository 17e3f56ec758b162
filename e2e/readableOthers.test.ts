import { everybodyReads } from './readable'

everybodyReads('others')

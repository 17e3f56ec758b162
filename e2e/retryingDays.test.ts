import { bringsBack } from './retrying'

bringsBack('days')

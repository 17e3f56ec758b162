import { bringsBack } from './retrying'

bringsBack('others')

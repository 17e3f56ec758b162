import { bringsBack } from './retrying'

bringsBack('trade')

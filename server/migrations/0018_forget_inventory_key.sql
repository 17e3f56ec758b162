-- The settings of inventory teams had the key with which a company's program had sent them. Every member could read it.
UPDATE team SET settings = settings - 'key' WHERE settings ? 'key';

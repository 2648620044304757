-- Parts from which players' names are generated.
return {
    first = {
        "Al", "Bar", "Bel", "Bran", "Cas", "Cor", "Del", "Dor", "Dun", "Ed", "El", "Fal", "Fen", "Fin", "Gar", "Gal",
        "Hal", "Hes", "Hol", "Is", "Jas", "Jor", "Kal", "Kes", "Kor", "Lan", "Lin", "Lor", "Mel", "Mer", "Mor", "Nar",
        "Nor", "Ob", "Os", "Pel", "Per", "Quil", "Rad", "Ros", "Ruv", "Sal", "Sel", "Sol", "Tam", "Tav", "Tor", "Ul",
        "Var", "Ves", "Vin", "Wes", "Wyr", "Yar", "Zan", "Zel",
    },
    last = {
        "aden", "aker", "alin", "amor", "ander", "anic", "ard", "aro", "arin", "avan", "beck", "by", "dale", "dan",
        "den", "dov", "edin", "ek", "ell", "eman", "ero", "evan", "ford", "gan", "ham", "ick", "idge", "iler", "imont",
        "isen", "ko", "land", "ley", "lock", "low", "mar", "mont", "nell", "ond", "ore", "oth", "ovic", "quist", "ren",
        "rick", "sen", "ston", "strand", "tane", "ton", "una", "van", "vik", "wald", "well", "wick", "yan",
    },
}
